// The links that item_linked, item_dependent and item_related of a dictionary make
// between the items of a block.

#include "cif/cifdatablock.h"
#include "cif/ciflookup.h"

namespace {

/// A later entry of the same name takes the place of the earlier one.
void SetReference(ReVarCifArray<CifCategoryIndex> &references, const CifCategoryIndex &reference)
{
    // The entry is replaced where it stands, so the order of the list does not change and no name
    // occurs twice through this function.
    for (CifCategoryIndex &entry : references)
        if (entry.itemName.CompareNoCase(reference.itemName) == 0) {
            entry = reference;
            return;
        }
    references.Append(reference);
}

CifString RawText(const CifDataItem *column, int row)
{
    // Stays empty when the column does not have the row, since the answer of GetValueText is not
    // looked at.
    CifString text;
    column->GetValueText(row, 0, text);
    return text;
}

const CifRelatedItem *FindUncertainty(const CifDataItem &item)
{
    // The first match counts. The pointer leads into the item's own list and holds only until that
    // list or the item moves.
    for (const CifRelatedItem &related : item.relatedItems)
        if (related.functionCode.CompareNoCase("associated_esd") == 0)
            return &related;
    return nullptr;
}

} // namespace

void CifDataBlock::LinkItem(const CifDataBlock &dictionary, CifDataItem &item) const
{
    // Each row of item_linked names one child and one parent and is used from both sides. A row
    // with child _atom.entity_id and parent _entity.id gives the first item a parent and the
    // second a child.
    const CifDataItem *const parents = dictionary.FindColumn("item_linked", "parent_name");
    const CifDataItem *const children = dictionary.FindColumn("item_linked", "child_name");
    if (!parents || !children)
        return;
    // The name is kept as the dictionary writes it, even when the block has no such item and both
    // positions are -1. ResolveReferences needs it to look the item up again.
    const auto reference = [this](const CifDataItem *column, int row) {
        const CifString itemName = RawText(column, row);
        CifCategoryIndex found = FindItemIndex(itemName);
        found.itemName = itemName;
        return found;
    };
    // The columns may differ in length, so the row is checked in the other one too. A parent given
    // as unknown makes no link.
    for (const int row : dictionary.RowsWith("item_linked", "child_name", item.name))
        if (parents->values.Holds(row) && parents->values[row].status != kCifUnknown)
            SetReference(item.parents, reference(parents, row));
    for (const int row : dictionary.RowsWith("item_linked", "parent_name", item.name))
        if (children->values.Holds(row))
            SetReference(item.children, reference(children, row));
}

void CifDataBlock::BuildParentsAndChildren(const CifDataBlock &dictionary)
{
    ReportProgress("Building parents and children list");
    ForgetLookup();
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items)
            LinkItem(dictionary, item);

    // Block identifiers belong to the one of the block, whatever the dictionary says.
    CifCategoryIndex blockId;
    // The positions stay -1 when the block has no such item; the items below still get the name as
    // their parent.
    blockId.itemName = "_datablock.id";
    const int datablock = FindCategory("datablock");
    const int id = datablock < 0 ? -1 : categories[datablock].FindItem("id");
    if (id >= 0) {
        blockId.categoryIndex = datablock;
        blockId.itemIndex = id;
    }
    for (int category = 0; category < categories.Count(); ++category)
        for (int i = 0; i < categories[category].items.Count(); ++i) {
            // This runs after the dictionary's links are made. Only an entry for _datablock.id is
            // replaced; other parents of the item remain.
            CifDataItem &item = categories[category].items[i];
            if (item.keyword != "datablock_id")
                continue;
            SetReference(item.parents, blockId);
            // The link is entered on the other side as well, which needs the parent item to exist.
            if (id >= 0)
                SetReference(categories[datablock].items[id].children, {category, i, item.name});
        }
}

void CifDataBlock::BuildItemDependents(const CifDataBlock &dictionary)
{
    ReportProgress("Building item_dependent list");
    const CifDataItem *const names = dictionary.FindColumn("item_dependent", "name");
    const CifDataItem *const dependents = dictionary.FindColumn("item_dependent", "dependent_name");
    if (!names || !dependents)
        return;
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items) {
            // Emptied first because the entries below are appended without a search for equal
            // names; a second call would otherwise double them.
            item.dependents.Clear();
            for (const int row : dictionary.RowsWith("item_dependent", "name", item.name)) {
                if (!names->Present(row))
                    continue;
                // A dependent that is null or that the block does not have is listed all the same,
                // with -1 for both positions.
                CifCategoryIndex dependent;
                if (const CifItemValue *const itemName = dependents->Present(row))
                    dependent = FindItemIndex(itemName->rawText);
                dependent.itemName = RawText(dependents, row);
                item.dependents.Append(std::move(dependent));
            }
        }
}

void CifDataBlock::BuildItemRelated(const CifDataBlock &dictionary)
{
    // Works in two passes. The first gathers the relations and splits off uncertainties, which may
    // add items and so shift positions; the second fills in the positions of the related items
    // once nothing moves any more.
    ReportProgress("Building item_related list");
    const CifDataItem *const names = dictionary.FindColumn("item_related", "name");
    const CifDataItem *const others = dictionary.FindColumn("item_related", "related_name");
    const CifDataItem *const functions = dictionary.FindColumn("item_related", "function_code");
    if (!names || !others || !functions)
        return;

    // Set by any split in any category, so that the costly search for all references is made once
    // at most.
    bool hasNewItems = false;
    for (CifCategory &category : categories)
        for (int i = 0; i < category.items.Count(); ++i) {
            // Bound anew in each turn and not used after SplitUncertainty, which may move the
            // items. For the same reason the loop runs by index and asks for the count each time.
            CifDataItem &item = category.items[i];
            for (const int row : dictionary.RowsWith("item_related", "name", item.name)) {
                const CifItemValue *const other = others->Present(row);
                if (!names->Present(row) || !other)
                    continue;
                // Of several rows that relate the same two items the first counts, with its
                // function code. SetReference does the opposite and lets the later one win. The
                // test also keeps a second call from adding relations again.
                const auto isOther = [other](const CifRelatedItem &related) {
                    return related.itemName.CompareNoCase(other->rawText) == 0;
                };
                if (std::any_of(item.relatedItems.begin(), item.relatedItems.end(), isOther))
                    continue;
                // Only the name and function are entered here; the positions stay -1 until the
                // last loop of this method.
                CifRelatedItem related;
                related.itemName = other->rawText;
                if (const CifItemValue *const function = functions->Present(row))
                    related.functionCode = function->rawText;
                item.relatedItems.Append(std::move(related));
            }
            // In a text a parenthesis is an ordinary character, so only other types are split or
            // warned about.
            if (item.type == kCifText)
                continue;
            if (const CifRelatedItem *const uncertainty = FindUncertainty(item)) {
                const CifString itemName = uncertainty->itemName; // the items may move
                // The operator calls SplitUncertainty every time. A logical "or" would skip the
                // call as soon as one split had added an item.
                hasNewItems |= category.SplitUncertainty(dictionary, *this, itemName, i);
                continue;
            }
            // No related item can take the uncertainty here, so the value stays as it is and a
            // warning names it.
            for (const CifItemValue &value : item.values)
                if (value.rawText.find('(') != value.rawText.npos)
                    ReportMessage(kWarning, -1,
                                  "Value '" + value.rawText + "' of '" + item.name
                                      + "' does not have 'associated_esd' related item");
        }

    // Parents, children and dependents that were linked before still hold the old positions.
    if (hasNewItems)
        ResolveReferences();
    // Positions are filled in only when the related item is in the same category. For one
    // elsewhere, or one the block does not have, they are left alone, which means -1 for a new
    // entry.
    for (int category = 0; category < categories.Count(); ++category)
        for (CifDataItem &item : categories[category].items)
            for (CifRelatedItem &related : item.relatedItems) {
                const CifCategoryIndex found = FindItemIndex(related.itemName);
                if (found.categoryIndex == category)
                    related.itemIndex = found.itemIndex, related.categoryIndex = category;
            }
}

/// New items have moved others of their category.
void CifDataBlock::ResolveReferences()
{
    ForgetLookup();
    // Every reference is looked up by its name, which does not change when items move. Related
    // items are left out, as BuildItemRelated finds their positions right after this call.
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items)
            for (auto *const references : {&item.parents, &item.children, &item.dependents})
                for (CifCategoryIndex &reference : *references) {
                    const CifCategoryIndex found = FindItemIndex(reference.itemName);
                    reference.categoryIndex = found.categoryIndex;
                    reference.itemIndex = found.itemIndex;
                }
}
