// What a data block says as a dictionary: its tables category_key, item, item_type and
// so on describe the items of other blocks, or its own.

#include "cif/cifdatablock.h"
#include "cif/ciflookup.h"

#include <unordered_set>

namespace {

/// No cell has more values; a larger product is a mistake of the dictionary.
constexpr int kMaxElementCount = 65536;

constexpr std::string_view kBlockId = "datablock_id";
const CifString kDataBlockItem("_datablock.id");

// "_atom_site.id" gives "id". A name without a point gives an empty view, which equals no keyword.
// The view points into the text it was given and must not outlive it.
std::string_view AfterFirstPoint(std::string_view itemName)
{
    const size_t point = itemName.find('.');
    return point == itemName.npos ? std::string_view() : itemName.substr(point + 1);
}

// Takes the bare keyword as well as the full name in any category: "_entity.datablock_id" passes,
// while "_datablock.id" does not, as only "id" follows its point. The comparison heeds case.
bool IsBlockId(std::string_view itemName)
{
    return itemName == kBlockId || AfterFirstPoint(itemName) == kBlockId;
}

// Only the first row counts. The pointer leads into the column itself, so it holds no longer than
// the column stays unchanged; null stands for a missing or an empty column.
const CifString *FirstText(const CifDataItem *column)
{
    return column && !column->values.IsEmpty() ? &column->values[0].rawText : nullptr;
}

// Case does not matter, so "Float" gives kCifReal. A code that is not in the table counts as text
// and is not refused here; SetItemType reports the ones that the dictionary does not list.
int TypeOfCode(const CifString &code)
{
    static constexpr struct {
        const char *code;
        int type;
    } kTypes[] = {{"int", kCifInteger},
                  {"integer", kCifInteger},
                  {"real", kCifReal},
                  {"float", kCifReal},
                  {"double", kCifReal}};
    for (const auto &entry : kTypes)
        if (code.CompareNoCase(entry.code) == 0)
            return entry.type;
    return kCifText;
}

// Multiplies the dimension by itself, once for each index: dimension 3 with 2 indexes gives 9.
// Without an index, or with a dimension below 1, the answer is 1, so a cell has at least one
// value.
int ElementCount(int dimension, int indexCount)
{
    if (dimension < 1)
        return 1;
    long count = 1;
    // A dimension of 1 ends the loop at once, however large indexCount is. Passing the limit gives
    // 1 and not the limit: 300 with 2 indexes makes 90000, more than 65536, so the item counts as
    // a single value.
    for (int i = 0; i < indexCount && dimension > 1; ++i)
        if ((count *= dimension) > kMaxElementCount)
            return 1;
    return int(count);
}

/// In expressions "\n", "\t" and octal codes stand for a character; another backslash
/// belongs to the expression.
CifString ResolveEscapes(const CifString &text)
{
    const auto isDigit = [](char character) { return character >= '0' && character <= '9'; };
    CifString result;
    for (size_t i = 0; i < text.size(); ++i) {
        const char next = i + 1 < text.size() ? text[i + 1] : '\0';
        // A backslash at the very end sees '\0' as its follower and is copied. So is the one in
        // "\.", which the expression needs to mean a plain point.
        if (text[i] != '\\' || !(next == 'n' || next == 't' || isDigit(next))) {
            result += text[i];
            continue;
        }
        ++i;
        if (!isDigit(next)) {
            result += next == 'n' ? '\n' : '\t';
            continue;
        }
        // From here i stands on the first digit. The octal digits are read as far as they go:
        // "\101" gives 64 + 0 + 1 = 65, the letter A.
        unsigned code = 0;
        size_t end = i;
        for (; end < text.size() && text[end] >= '0' && text[end] <= '7'; ++end)
            code = code * 8 + unsigned(text[end] - '0');
        // The digits 8 and 9 end the octal number, but belong to the same run and are dropped with
        // it: "\128" gives the character 10, and the 8 is not copied.
        while (end < text.size() && isDigit(text[end]))
            ++end;
        if (code & 0xff) // an expression ends at a zero
            result += char(code & 0xff);
        // Leaves i on the last digit of the run, since the loop itself steps past it.
        i = end - 1;
    }
    return result;
}

} // namespace

// --- questions

const CifItemValue *CifDataBlock::GetDefaultValue(std::string_view itemName) const
{
    // The answer points into definitions and goes stale when BuildNameAttributes assigns them
    // anew. An item without a definition and one without a default both give null.
    const CifNameAttribute *const definition = definitions.Find(itemName);
    return definition && definition->defaultValue ? &*definition->defaultValue : nullptr;
}

CifString CifDataBlock::GetCanonicalName(const CifString &itemName) const
{
    const CifNameAttribute *const definition = definitions.Find(itemName);
    // A name without a definition comes back letter for letter, so the answer does not tell the
    // caller whether the name is known.
    return definition ? definition->name : itemName;
}

const CifItemValue *CifDataBlock::GetMandatoryCode(const CifString &itemName) const
{
    const CifDataItem *const names = FindColumn("item", "name");
    const CifDataItem *const codes = FindColumn("item", "mandatory_code");
    // An item may stand in several rows. The first one with a present code wins, and rows without
    // one are passed over.
    if (names && codes)
        for (const int row : RowsWith("item", "name", itemName))
            if (const CifItemValue *const code = codes->Present(row))
                return code;
    return nullptr;
}

// Answers 0 when the item is found, else a CifStatus. "category" and "item" are known beforehand;
// for another category the links decide. If "_category_key.id" is a child of "_category.id", then
// "category_key" with "temp.category_id" gives "id".
int CifDataBlock::MapTempItemName(const CifString &category, std::string_view placeholder,
                                  CifString &item) const
{
    // A placeholder other than "temp.category_id" is treated as one for the item name.
    const bool isCategory = placeholder == "temp.category_id";
    if (category == (isCategory ? "category" : "item")) {
        item = isCategory ? "id" : "name";
        return 0;
    }
    if (FindCategory("item_linked") < 0)
        return kCifNoCategory;
    const CifDataItem *const parents = FindColumn("item_linked", "parent_name");
    const CifDataItem *const children = FindColumn("item_linked", "child_name");
    if (!parents || !children)
        return kCifNoItem;
    for (const int row : RowsWith("item_linked", "parent_name", isCategory ? "_category.id" : "_item.name")) {
        const CifItemValue *const child = children->Present(row);
        // RowsWith compares the text alone and does not promise that a value is present, so both
        // ends of the link are tested here.
        if (!child || !parents->Present(row))
            continue;
        CifCategory itsCategory;
        itsCategory.SetNameFromItem(child->rawText);
        if (itsCategory.name.CompareNoCase(category) == 0) {
            item = CifString(AfterFirstPoint(child->rawText));
            return 0;
        }
    }
    return kCifNoRow;
}

// The keys are collected once for each category and kept in mLookup under its name in small
// letters; later calls get the same list, also for a category that the dictionary does not know.
// The reference must not be used after the look-up tables are dropped.
const ReVarCifArray<CifString> &CifDataBlock::GetCategoryKeys(std::string_view category) const
{
    CifString id(category);
    id.ToLower();
    const auto [entry, isNew] = mLookup->keys.try_emplace(id);
    ReVarCifArray<CifString> &keys = entry->second;
    if (!isNew)
        return keys;
    if (const auto rows = SelectRows(CifItemValue(true, id), "id", "category_key", "name")) {
        const int column = rows->FindItem("_category_key.name");
        for (int row = 0; column >= 0 && row < rows->RowCount(); ++row) {
            const CifItemValue *const key = rows->items[column].Present(row);
            // The underscore, the category and the point are cut off: "atom_site" has 9 letters,
            // so 9 + 2 = 11 characters go and "_atom_site.id" leaves "id". A name that is not
            // longer has no keyword and is skipped.
            if (key && key->rawText.size() > id.size() + 2) // without "_category."
                keys.Append(CifString(key->rawText.substr(id.size() + 2)));
        }
    }
    // The block identifier comes last, and is added even when category_key has no row for the
    // category.
    if (id != "datablock")
        keys.Append(CifString(kBlockId));
    return keys;
}

const CifString *CifDataBlock::GetDictionaryTitle() const
{
    return FirstText(FindColumn("dictionary", "title"));
}

const CifString *CifDataBlock::GetDictionaryVersion() const
{
    return FirstText(FindColumn("dictionary", "version"));
}

std::vector<CifString> CifDataBlock::GetAncestorNames(const CifString &itemName) const
{
    return LinkedNames(itemName, "child_name", "parent_name");
}

std::vector<CifString> CifDataBlock::GetDescendantNames(const CifString &itemName) const
{
    return LinkedNames(itemName, "parent_name", "child_name");
}

/// Depth first, in the order of the rows. A name that was met before is not followed
/// again, so a cycle ends.
std::vector<CifString> CifDataBlock::LinkedNames(const CifString &itemName, const char *from,
                                                 const char *to) const
{
    std::vector<CifString> found;
    const CifDataItem *const starts = FindColumn("item_linked", from);
    const CifDataItem *const ends = FindColumn("item_linked", to);
    if (!starts || !ends)
        return found;

    // The item itself is in the set from the start, so a cycle that leads back to it adds nothing.
    // Names are compared with case here, although RowsWith finds them without.
    std::unordered_set<std::string> met{itemName};
    std::vector<CifString> open; // the next one last
    const auto follow = [&](const CifString &name) {
        // Every block identifier belongs to the one of the block, whatever the table says.
        if (IsBlockId(name)) {
            // The walk ends at the identifier: its own links are not followed from here, and the
            // set keeps it from being listed twice.
            if (met.insert(kDataBlockItem).second)
                found.push_back(kDataBlockItem);
            return;
        }
        const std::vector<int> &rows = RowsWith("item_linked", from, name);
        // The last row is pushed first, so that the first row is taken first. If a links to b and
        // c, and b links to d, the answer is b, d, c.
        for (auto row = rows.rbegin(); row != rows.rend(); ++row)
            if (ends->values.Holds(*row) && !ends->values[*row].IsNull())
                open.push_back(ends->values[*row].rawText);
    };
    follow(itemName);
    while (!open.empty()) {
        // The name is moved out before follow runs, because follow appends to open and may move
        // its elements. The same name can wait in open several times; only the first one taken out
        // counts.
        const CifString name = std::move(open.back());
        open.pop_back();
        if (!met.insert(name).second)
            continue;
        found.push_back(name);
        follow(name);
    }
    return found;
}

void CifDataBlock::BindItemAttributes(CifDataItem &item) const
{
    if (const CifNameAttribute *const definition = definitions.Find(item.name)) {
        // The assignment replaces just the CifNameAttribute part of the item. What CifDataItem
        // adds to it, such as the values of the column, stays.
        static_cast<CifNameAttribute &>(item) = *definition;
        for (const CifAlias &alias : definition->aliases)
            if (item.aliasRecord && alias.name.CompareNoCase(item.aliasRecord->name) == 0) {
                item.aliasRecord->dictionary = alias.dictionary;
                item.aliasRecord->version = alias.version;
                break;
            }
        return;
    }

    // The reader's own items have no definition.
    if (item.keyword.CompareNoCase("file_offset") == 0) {
        item.type = kCifInteger;
        // The first integer definition lends its row in item_type_list. When there is none,
        // typeIndex stays as it was.
        for (const CifNameAttribute &definition : definitions)
            if (definition.type == kCifInteger) {
                item.typeIndex = definition.typeIndex;
                break;
            }
        return;
    }
    static constexpr struct {
        std::string_view keyword;
        const char *typeCode;
    } kNames[] = {{kBlockId, "code"}, {"temp.category_id", "idname"}, {"temp.name", "name"}};
    // The keywords differ, so at most one entry fits. If item_type_list lacks the code, typeIndex
    // is left alone, while the type and the rule for case are set all the same.
    for (const auto &entry : kNames)
        if (item.keyword.CompareNoCase(entry.keyword) == 0) {
            item.caseSensitive = false;
            item.type = kCifText;
            if (const int row = FirstRowWith("item_type_list", "code", entry.typeCode); row >= 0)
                item.typeIndex = row;
        }
}

// --- building the definitions

void CifDataBlock::BuildItemTypeConstructs()
{
    ReportProgress("Building item type list construct ");
    typeConstructs.Clear();
    // The patterns are emptied together with the texts, so that none is left over from the former
    // list.
    mLookup->patterns.clear();
    // A row without a construct still adds an empty text, because typeIndex counts the rows of
    // item_type_list. Were row 1 left out, the expression of row 2 would stand at index 1.
    if (const CifDataItem *const constructs = FindColumn("item_type_list", "construct"))
        for (const CifItemValue &construct : constructs->values)
            typeConstructs.Append(construct.IsPresent() ? ResolveEscapes(construct.rawText) : CifString());
}

void CifDataBlock::BuildNameAttributes()
{
    ReportProgress("Building item name attributes ");
    const CifDataItem *const names = FindColumn("item", "name");
    if (!names)
        return;
    const CifDataItem *const offsets = FindColumn("item", "file_offset");
    ReVarCifArray<CifNameAttribute> built;
    std::unordered_set<std::string> known; // these compare with case
    for (int row = 0; row < names->values.Count(); ++row) {
        const CifItemValue *const name = names->Present(row);
        if (!name || known.count(name->rawText))
            continue;
        CifNameAttribute definition;
        definition.name = name->rawText;
        if (offsets && offsets->values.Holds(row))
            definition.fileOffset = int(offsets->values[row].number);
        const std::vector<CifString> ancestors = GetAncestorNames(name->rawText);
        SetItemType(definition, ancestors);
        SetItemStructure(definition, ancestors);
        SetItemDefault(definition);
        SetItemAliases(definition);
        // Lowered only now, so that a message from SetItemType shows the name as the dictionary
        // spells it. The table look-ups before this do not depend on case.
        definition.name.ToLower();
        known.insert(definition.name);
        built.Append(definition);

        for (const CifString &descendant : GetDescendantNames(name->rawText)) {
            // A descendant that already has a definition keeps it. One that is added here is known
            // from now on, so a later row of item with the same spelling is skipped.
            if (!known.insert(descendant).second)
                continue;
            // Type, structure and file offset stay those of the item above. Aliases and default
            // are looked up under the new name; both setters clear the old content first, or the
            // descendant would keep what belongs to the other item.
            definition.name = descendant;
            SetItemAliases(definition);
            SetItemDefault(definition);
            built.Append(definition);
        }
    }
    definitions.Assign(std::move(built));
}

namespace {

/// The lowest of the rows, or -1.
int Earlier(int first, int second)
{
    return first < 0 || (second >= 0 && second < first) ? second : first;
}

} // namespace

// The lowest row of item_type that names the item or one of its ancestors decides, so an ancestor
// listed earlier wins over the item's own row. Without a present code the definition keeps its
// initial type.
void CifDataBlock::SetItemType(CifNameAttribute &definition, const std::vector<CifString> &ancestors)
{
    const CifDataItem *const codes = FindColumn("item_type", "code");
    int row = FirstRowWith("item_type", "name", definition.name);
    for (const CifString &ancestor : ancestors)
        row = Earlier(row, FirstRowWith("item_type", "name", ancestor));
    // The row is -1 when neither the item nor an ancestor is listed, so Present has to answer null
    // for it.
    const CifItemValue *const code = codes ? codes->Present(row) : nullptr;
    if (!code)
        return;
    definition.typeCode = code->rawText;
    definition.type = TypeOfCode(code->rawText);

    const CifDataItem *const listed = FindColumn("item_type_list", "code");
    const CifDataItem *const primitives = FindColumn("item_type_list", "primitive_code");
    if (!listed || !primitives)
        return;
    // A code may be listed more than once. The index moves along the rows until one with a
    // primitive code ends the search; if none has one, the last row stays and nothing is reported.
    for (const int type : RowsWith("item_type_list", "code", code->rawText)) {
        if (!listed->Present(type))
            continue;
        definition.typeIndex = type;
        if (const CifItemValue *const primitive = primitives->Present(type)) {
            definition.primitiveCode = primitive->rawText;
            definition.caseSensitive = primitive->rawText.CompareNoCase("uchar") != 0;
            return;
        }
    }
    if (definition.typeIndex == -1)
        ReportMessage(kError, -1,
                      "Value '" + code->rawText + "' of item_type.code for item '" + definition.name
                          + "' is not recognized");
}

void CifDataBlock::SetItemStructure(CifNameAttribute &definition,
                                    const std::vector<CifString> &ancestors) const
{
    const CifDataItem *const organizations = FindColumn("item_structure", "organization");
    const CifDataItem *const codes = FindColumn("item_structure", "code");
    if (!organizations || !codes)
        return;
    // The lowest row wins, as for the type. Organization and code are both read from it, so they
    // can not come from different items.
    int row = FirstRowWith("item_structure", "name", definition.name);
    for (const CifString &ancestor : ancestors)
        row = Earlier(row, FirstRowWith("item_structure", "name", ancestor));
    if (const CifItemValue *const organization = organizations->Present(row))
        definition.organization = organization->rawText.CompareNoCase("columnwise") == 0;

    const CifItemValue *const code = codes->Present(row);
    const int structure = code ? FirstRowWith("item_structure_list", "code", code->rawText) : -1;
    if (structure < 0)
        return;
    const CifDataItem *const dimensions = FindColumn("item_structure_list", "dimension");
    const CifDataItem *const indexes = FindColumn("item_structure_list", "index");
    if (const CifItemValue *const dimension = dimensions ? dimensions->Present(structure) : nullptr)
        definition.dimension = dimension->rawText.ToInteger();
    if (const CifItemValue *const index = indexes ? indexes->Present(structure) : nullptr)
        definition.indexCount = index->rawText.ToInteger();
    // A dimension or index that is absent enters with the value that the definition started with.
    definition.elementCount = ElementCount(definition.dimension, definition.indexCount);
}

// A default is not taken over from ancestors: only a row that names the item itself counts, and a
// value that is not present gives no default.
void CifDataBlock::SetItemDefault(CifNameAttribute &definition) const
{
    definition.defaultValue.reset();
    const CifDataItem *const values = FindColumn("item_default", "value");
    const int row = values ? FirstRowWith("item_default", "name", definition.name) : -1;
    if (const CifItemValue *const value = values ? values->Present(row) : nullptr)
        definition.defaultValue = *value;
}

void CifDataBlock::SetItemAliases(CifNameAttribute &definition) const
{
    definition.aliases.Clear();
    const CifDataItem *const names = FindColumn("item_aliases", "name");
    const CifDataItem *const aliases = FindColumn("item_aliases", "alias_name");
    if (!names || !aliases)
        return;
    const CifDataItem *const dictionaries = FindColumn("item_aliases", "dictionary");
    const CifDataItem *const versions = FindColumn("item_aliases", "version");
    const auto text = [](const CifDataItem *column, int row) {
        const CifItemValue *const value = column ? column->Present(row) : nullptr;
        return value ? value->rawText : CifString();
    };
    // Each row with both names adds one alias. A missing dictionary or version becomes an empty
    // text and does not cost the alias.
    for (const int row : RowsWith("item_aliases", "name", definition.name))
        if (names->Present(row) && aliases->Present(row))
            definition.aliases.Append({text(aliases, row), text(dictionaries, row), text(versions, row)});
}
