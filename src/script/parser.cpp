/*
 * Turns the text of a script into trees of statements and expressions, whose nodes hold the
 * function that carries them out later. TScriptProgram first runs Prescan over the tokens to
 * collect functions and global declarations, so that calls can be looked up by name; then it reads
 * the globals and leaves the bodies to Parse, or it reads a text without functions as main.
 * TParser descends from loose to tight binding, and its methods share one tokenizer and the ends
 * of the last token used. What can't be read is thrown as a TParseError, which Statement turns
 * into a statement that tells the error, so that the rest is still read.
 */
#include "script/advice.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"
#include "script/imagevalues.h"

#include <cstdlib>

namespace {

/// Reads statements and expressions. The current token is the first one that has not
/// been used; every function leaves the one behind its own.
class TParser {
public:
    TParser(TScriptProgram &program, int position) : mProgram(program), mTokens(program.text, position)
    {
        Next();
        // Next has just noted the ends of a token that doesn't exist, so they are set to where
        // reading begins. The checks for skipped characters look at the text from mEnd on.
        mStart = mEnd = position;
    }

    TStatementPtr Script();
    TStatementPtr Body();
    void Parameters(TUserFunction &function);

private:
    using TOperators = std::initializer_list<int>;
    using TLevel = TExpressionPtr (TParser::*)();

    const TToken &Token() const { return mTokens.Token(); }
    void Next()
    {
        // The ends are noted before GetToken moves on, and nodes made afterwards take theirs from
        // mEnd. Whoever needs a token beyond this call copies it or its symbol first, as Statement
        // and Chain do.
        mStart = Token().start;
        mEnd = Token().end;
        mTokens.GetToken();
    }
    bool Accept(int delimiter);
    void Expect(int delimiter, TSyntaxError error);
    void SkipLineEnds();
    bool GoesOnWithLineBefore(const TToken &first) const;
    [[noreturn]] void Fail(int error, const QString &text = {}) const;
    QString AdviceHere() const;
    void CheckCondition(const TExpression &condition) const;
    TExpressionPtr Number(const TToken &token);
    /// The current token is one where a name or a value is expected.
    [[noreturn]] void RefuseKeyword() const;
    void CheckNesting() const
    {
        // The recursion passes Statement, Assignment or Power on its way down, and these three ask
        // here. Deep nesting thus ends in an error that can be told and not in a stack overflow.
        if (IsStackLow())
            throw TParseError{kSyntaxError, Token().end, kNestedTooDeeply};
    }

    TExpressionPtr New(TExpression::TEvaluate evaluate) const;
    TStatementPtr New(TStatement::TExecute execute) const;
    TStatementPtr Error(int error) const;
    void Add(TExpression &expression, TExpressionPtr part) const;

    TStatementPtr Block();
    TStatementPtr Statement();
    TStatementPtr StatementAt(const TToken &first);
    TStatementPtr If();
    TStatementPtr For();
    TStatementPtr While();
    TStatementPtr Do();
    TStatementPtr Try();
    TStatementPtr Help();
    TStatementPtr Finished(TStatementPtr statement);
    void SkipStatement(int start, bool leavesElse);

    TExpressionPtr Expression();
    TExpressionPtr Assignment();
    TExpressionPtr Conditional();
    TExpressionPtr Relational();
    TExpressionPtr Additive();
    TExpressionPtr Multiplicative();
    TExpressionPtr Power();
    TExpressionPtr Atom();
    TExpressionPtr Call(const QString &word);
    TExpressionPtr Named();
    TExpressionPtr Member(TExpressionPtr object);
    TExpressionPtr Declarators();
    TExpressionPtr Tert();
    TExpressionPtr Chain(TLevel operand, TOperators operators, TExpression::TEvaluate evaluate);
    void Arguments(TExpression &call, int most, int malformed = kSyntaxError);
    [[noreturn]] void FailTooMany(const TExpression &call, int most) const;
    void Indexes(TExpression &index);

    TScriptProgram &mProgram;
    TTokenizer mTokens;
    int mStart = 0, mEnd = 0; ///< of the last token used
    int mForLoops = 0;        ///< around the current statement
    bool mIsBodyOfIf = false; ///< the next statement
    bool mIsAngle = false;    ///< the current expression, as in exp(…)
    // Set with the first message about #, so that one parser gives it once.
    bool mHasToldHash = false;
};

// --- tokens

bool TParser::Accept(int delimiter)
{
    if (!Token().Is(delimiter))
        return false;
    Next();
    return true;
}

void TParser::Expect(int delimiter, TSyntaxError error)
{
    if (!Accept(delimiter))
        Fail(error);
}

void TParser::SkipLineEnds()
{
    while (Accept(kLineEnd)) {
    }
}

/// Behind a statement that has ended with its line.
bool TParser::GoesOnWithLineBefore(const TToken &first) const
{
    // Counts on the order of the symbols: those from kLess to kDivideBy must all be operators.
    const bool isOperator = (first.symbol >= kLess && first.symbol <= kDivideBy) || first.symbol == kMoveTo
                            || QStringLiteral("+-*/%=?").contains(QChar(first.symbol));
    if (first.kind != kDelimiterToken || !isOperator)
        return false;
    // Goes back over the white space in front. With "a = b" on one line and "+ c" on the next, a
    // line end is crossed and b stands before it: the line goes on. With "a = b;" the semicolon
    // has closed the statement.
    int end = first.start; // of what stands before
    bool isFirstInLine = false;
    for (; end > 0 && mProgram.text[end - 1].isSpace(); --end)
        isFirstInLine |= mProgram.text[end - 1] == '\n';
    return isFirstInLine && end > 0 && !QStringLiteral(";{}").contains(mProgram.text[end - 1]);
}

void TParser::RefuseKeyword() const
{
    Fail(kSyntaxError, Token().text + " is a word of the language");
}

void TParser::Fail(int error, const QString &text) const
{
    const TToken &token = Token();
    // The end of a line end already belongs to the next line, so the start is taken, which keeps
    // the message on the line that lacks something.
    const int position = token.Is(kLineEnd) ? token.start : token.end;
    // Asked first, so that the advice about # wins over an unclosed quote and over the text that
    // the caller gives.
    if (StandsBehindHash(mProgram.text, token.start))
        throw TParseError{error, position, AdviceFor("#", false)};
    if (token.kind == kErrorToken)
        throw TParseError{token.symbol, position,
                          token.symbol == kQuoteExpected ? "Texts stand between \", not between '"
                                                         : "The \" behind a text is missing"};
    throw TParseError{error, position, text.isEmpty() ? AdviceHere() : text};
}

/// For the current token, as in "a and b", or a word with a value behind it, as in "not a".
QString TParser::AdviceHere() const
{
    // A line that ends inside a bracket has a cause of its own, so this goes before the advice for
    // words.
    if (const char open = Token().Is(kLineEnd) ? BracketOpenAt(mProgram.text, Token().start) : 0)
        return QString("A %1 is missing, or a \\ at the end of the line").arg(open == '(' ? ')' : ']');
    const auto adviceFor = [this](int start, int end) {
        return AdviceFor(mProgram.text.mid(start, end - start).toLower(), false);
    };
    const TToken &token = Token();
    const bool isValue =
        token.kind == kIdentifierToken || token.kind == kNumberToken || token.kind == kStringToken;
    // Looks in three places: at the current token, at the characters skipped in front of it, and
    // at the token used before. In "not a" reading stops at a, which has no advice but is a value,
    // so "not" is looked up.
    QString advice = adviceFor(token.start, token.end);
    if (advice.isEmpty()) // a character that is no token, as in "a | b"
        advice = AdviceFor(mProgram.text.mid(mEnd, token.start - mEnd).trimmed(), false);
    return advice.isEmpty() && isValue ? adviceFor(mStart, mEnd) : advice;
}

TExpressionPtr TParser::New(TExpression::TEvaluate evaluate) const
{
    auto expression = std::make_unique<TExpression>();
    expression->evaluate = evaluate;
    // The end of the last token used, so it matters whether New is called before or after Next.
    // Add moves it on with each part.
    expression->end = mEnd;
    return expression;
}

TStatementPtr TParser::New(TStatement::TExecute execute) const
{
    auto statement = std::make_unique<TStatement>();
    statement->execute = execute;
    statement->end = mEnd;
    return statement;
}

/// A statement that tells the error at the current token.
TStatementPtr TParser::Error(int error) const
{
    // Returned and not thrown: Do and Try give it back in place of their own statement, and
    // reading goes on at the current token.
    TStatementPtr statement = New(ExecError);
    statement->error = error;
    statement->end = Token().Is(kLineEnd) ? Token().start : Token().end;
    return statement;
}

void TParser::Add(TExpression &expression, TExpressionPtr part) const
{
    // The flags climb from the parts to the whole, so the root of a tree tells what happens
    // anywhere below it. A null part is an argument left out; it is stored as well, to keep the
    // places of those behind it.
    expression.changesVariables |= part && part->changesVariables;
    expression.readsTarget |= part && part->readsTarget;
    expression.end = mEnd;
    expression.parts.push_back(std::move(part));
}

// --- statements

/// The whole text as the body of the main function.
TStatementPtr TParser::Script()
{
    TStatementPtr block = Block();
    // Superfluous braces at the end do no harm, forgotten statements would.
    while (Token().IsBrace('}') || Token().Is(kLineEnd) || Token().Is(';'))
        Next();
    // Something still follows a superfluous brace. The error becomes the last statement of the
    // block, so what stands before it can run first.
    if (!Token().Is(kTextEnd))
        block->statements.push_back(Error(kUnbalancedBraces));
    return block;
}

TStatementPtr TParser::Block()
{
    TStatementPtr block = New(ExecBlock);
    // Stops in front of the } and leaves it to the caller. The test is needed here, since
    // StatementAt gives back null for a } without using it, and the loop would not end.
    while (!Token().Is(kTextEnd) && !Token().IsBrace('}')) {
        if (TStatementPtr statement = Statement())
            block->statements.push_back(std::move(statement));
    }
    return block;
}

/// The next statement or block; none for an empty one.
TStatementPtr TParser::Body()
{
    SkipLineEnds();
    return Statement();
}

/// What can't be read becomes a statement that tells so when it is executed.
TStatementPtr TParser::Statement()
{
    const TToken first = Token();
    const int forLoops = mForLoops;
    // Taken back at once, so that statements inside this body don't count as the body of the if
    // themselves.
    const bool isBodyOfIf = std::exchange(mIsBodyOfIf, false);
    try {
        CheckNesting();
        return StatementAt(first);
    } catch (const TParseError &problem) {
        // An exception jumps over the decrement in For, so the count is set back to what it was.
        mForLoops = forLoops;
        // Without its semicolon the body of an if takes the else along: the whole if is wrong.
        if (isBodyOfIf && problem.error == kSemicolonExpected && Token().IsKeyword(kElseWord))
            throw;
        SkipStatement(first.start, isBodyOfIf);
        TStatementPtr error = New(ExecError);
        error->error = problem.error;
        error->end = problem.position;
        error->text = problem.text;
        return error;
    }
}

TStatementPtr TParser::StatementAt(const TToken &first)
{
    if (first.kind == kErrorToken)
        Fail(first.symbol);
    // Not used up, because it closes the block around.
    if (first.IsBrace('}'))
        return nullptr;
    // No token is made of #, so it is looked for in the text between the last token used and this
    // one.
    const bool isBehindHash = mProgram.text.midRef(mEnd, first.start - mEnd).contains('#');
    if (isBehindHash && !mHasToldHash && !first.EndsStatement()) {
        mHasToldHash = true;
        LogForLine("What stands behind # runs", ": // begins a comment", first.end);
    }
    if (first.kind == kIdentifierToken || first.IsTypeWord() || first.IsKeyword(kTertWord)
        || first.Is(kIncrement) || first.Is(kDecrement)) {
        TExpressionPtr expression = Expression();
        // The expression took a single word, the name of a built-in function, and more follows, as
        // in "sin x".
        if (mStart == first.start && !Token().EndsStatement() && LookupBuiltin(first.text))
            Fail(kSemicolonExpected, first.text + " needs parentheses");
        TStatementPtr statement = New(ExecExpression);
        statement->expressions.push_back(std::move(expression));
        return Finished(std::move(statement));
    }

    if (first.Is(':'))
        LogForLine("A : holds nothing together", ": { } stand around what belongs to an if or a loop", first.end);
    // From here on the token counts as used, even if it begins nothing. Block relies on that to
    // get ahead over stray tokens.
    Next();
    if (GoesOnWithLineBefore(first))
        return New(ExecLeftOut);
    if (first.IsBrace('{')) {
        // At the end of the text the } may be missing. That is no error here, since the
        // constructor of TScriptProgram looks for an unclosed brace itself.
        TStatementPtr block = Block();
        if (Token().IsBrace('}'))
            Next();
        return block;
    }
    if (first.kind != kKeywordToken)
        return nullptr; // line ends, semicolons and other tokens do nothing
    switch (first.symbol) {
    case kIfWord: return If();
    case kForWord: return For();
    case kWhileWord: return While();
    case kDoWord: return Do();
    case kTryWord: return Try();
    case kHelpWord: return Help();
    case kBreakWord: return New(ExecBreak);
    case kContinueWord: return New(ExecContinue);
    case kEndWord: return New(ExecEnd);
    case kElseWord: // behind something else than the body of an if
        // Read to get past it and then dropped: this body doesn't run, and errors in it are not
        // told.
        Body();
        return nullptr;
    // Doesn't fall into the next case, as Fail doesn't return.
    case kCatchWord: Fail(kSyntaxError);
    case kReturnWord: {
        TStatementPtr statement = New(ExecReturn);
        if (!Token().EndsStatement())
            statement->expressions.push_back(Expression());
        return statement;
    }
    }
    return nullptr;
}

TStatementPtr TParser::Finished(TStatementPtr statement)
{
    if (!Token().EndsStatement())
        Fail(kSemicolonExpected);
    // Uses one separator. What else may end a statement, such as a }, stays for the block around.
    if (!Accept(';'))
        Accept(kLineEnd);
    return statement;
}

/// Goes on behind a statement that could not be read, with the whole block that
/// belongs to it, or in front of the "else" of the if around it.
void TParser::SkipStatement(int start, bool leavesElse)
{
    // Goes back to the first token of the statement, so that braces and parentheses are counted
    // from its beginning, no matter how far reading had come.
    mTokens.position = start;
    Next();
    // A keyword that is no type, such as while, may have a block behind it, perhaps on a later
    // line.
    const bool hasBody = Token().kind == kKeywordToken && !Token().IsTypeWord();
    int braces = 0, parentheses = 0;
    while (!Token().Is(kTextEnd)) {
        const TToken token = Token();
        const bool isElse = leavesElse && token.IsKeyword(kElseWord);
        // Neither is used: the } closes the block around, and the else belongs to the if that is
        // still being read.
        if ((token.IsBrace('}') || isElse) && braces == 0)
            return;
        Next();
        parentheses += token.Is('(') - token.Is(')');
        if (token.IsBrace('{')) {
            ++braces;
        } else if (token.IsBrace('}')) {
            // The block that belongs to the statement is over, and reading goes on right behind
            // it.
            if (--braces == 0)
                return;
        } else if (braces == 0 && (token.Is(kLineEnd) || (token.Is(';') && parentheses <= 0))) {
            // For "while (a b)" with its { on the next line, the line ends are skipped, the { is
            // seen and the loop runs on to the matching }. Without a { the statement ends here.
            // Semicolons between the parentheses of a for don't get this far.
            if (hasBody)
                SkipLineEnds();
            if (!hasBody || !Token().IsBrace('{'))
                return;
        }
    }
}

TStatementPtr TParser::If()
{
    TStatementPtr statement = New(ExecIf);
    statement->expressions.push_back(Expression());
    CheckCondition(*statement->expressions.back());
    SkipLineEnds();
    // Set behind the condition and right in front of Statement, which takes it back.
    mIsBodyOfIf = true;
    // This entry can be null, when the body is empty. A second one exists only with an else.
    statement->statements.push_back(Statement());
    SkipLineEnds();
    if (Token().IsKeyword(kElseWord)) {
        Next();
        statement->statements.push_back(Body());
    }
    return statement;
}

static bool Reads(const TExpression &expression, const TScriptName *name)
{
    // Compares addresses, so ScriptName has to give the same one for the same name. The name must
    // not be null, as it would match the nodes that have none; CheckCondition tests that first.
    return expression.name == name
           || std::any_of(expression.parts.begin(), expression.parts.end(),
                          [name](const TExpressionPtr &part) { return part && Reads(*part, name); });
}

/// Where a function gives the value, its writer may want to keep it, as in "while (n = n - 1)".
void TParser::CheckCondition(const TExpression &condition) const
{
    // Looks at the top of the condition only, and at the plain = only: += and the like are not
    // taken for a mistyped comparison.
    if (condition.evaluate != EvalAssignment || condition.symbol != '=')
        return;
    const TExpression &target = *condition.parts[0], &value = *condition.parts[1];
    const bool isCall =
        value.evaluate == EvalBuiltin || value.evaluate == EvalUserFunction || value.evaluate == EvalMember;
    // "if (a = 3)" is told. "while (n = n - 1)" reads its own target and a call gives a value
    // worth keeping, so both stay quiet.
    if (!isCall && !(target.name && Reads(value, target.name)))
        LogForLine("The = of a condition changes a value", ": == compares", condition.end);
}

TStatementPtr TParser::For()
{
    TStatementPtr statement = New(ExecFor);
    Expect('(', kParenthesesExpected);
    // A part left out becomes null, so a for that could be read has three expressions: start,
    // condition and step.
    for (const int terminator : {int(';'), int(';'), int(')')}) {
        statement->expressions.push_back(Token().Is(terminator) ? nullptr : Expression());
        Expect(terminator, terminator == ';' ? kSemicolonExpected : kParenthesesExpected);
    }
    // Counts for the body alone. While and Do read it to know whether they run inside a for.
    ++mForLoops;
    statement->statements.push_back(Body());
    --mForLoops;
    return statement;
}

TStatementPtr TParser::While()
{
    TStatementPtr statement = New(ExecWhile);
    statement->insideFor = mForLoops > 0;
    statement->expressions.push_back(Expression());
    CheckCondition(*statement->expressions.back());
    statement->statements.push_back(Body());
    return statement;
}

TStatementPtr TParser::Do()
{
    TStatementPtr statement = New(ExecDo);
    statement->insideFor = mForLoops > 0;
    statement->statements.push_back(Body());
    SkipLineEnds();
    // The body read so far is dropped with the statement, and the error takes its place.
    if (!Token().IsKeyword(kWhileWord))
        return Error(kWhileExpected);
    Next();
    // A semicolon behind the condition isn't used here. It is read as an empty statement of its
    // own.
    statement->expressions.push_back(Expression());
    return statement;
}

TStatementPtr TParser::Try()
{
    TStatementPtr statement = New(ExecTry);
    statement->statements.push_back(Body());
    SkipLineEnds();
    if (!Token().IsKeyword(kCatchWord))
        return Error(kSyntaxError);
    Next();
    if (Accept('(')) { // a name for the error, which scripts can't read
        // Skips whatever stands there, but no further than the end of a statement, so that a
        // forgotten ) doesn't swallow what follows.
        while (!Token().Is(')') && !Token().EndsStatement())
            Next();
        Expect(')', kParenthesesExpected);
    }
    statement->statements.push_back(Body());
    return statement;
}

TStatementPtr TParser::Help()
{
    if (Token().Is('(')) { // the function of this name
        TStatementPtr statement = New(ExecExpression);
        // Call expects the ( as the current token, which the test above has made sure of.
        statement->expressions.push_back(Call("help"));
        return Finished(std::move(statement));
    }
    TStatementPtr statement = New(ExecHelp);
    // Keywords are taken too, so that help can be asked for words such as for and while.
    if (Token().kind == kIdentifierToken || Token().kind == kKeywordToken) {
        statement->text = Token().text;
        Next();
    }
    // Works with and without a word: "help a*" asks for "a*", and "help *" for "*".
    if (Accept('*'))
        statement->text += '*';
    return statement;
}

// --- functions

void TParser::Parameters(TUserFunction &function)
{
    // Reading begins behind the (, where FunctionStart has put function.start. The list is emptied
    // because Parse can come here again after an error, and would otherwise add the same
    // parameters twice.
    function.parameters.clear();
    if (Accept(')'))
        return;
    do {
        if (!Token().IsTypeWord())
            Fail(kTypeExpected);
        const int type = Token().symbol;
        Next();
        const bool byReference = Accept('&');
        if (Token().kind == kKeywordToken)
            RefuseKeyword();
        if (Token().kind != kIdentifierToken)
            Fail(kNotAVariable);
        function.parameters.push_back({ScriptName(Token().text), byReference, type, Token().text, Token().end});
        Next();
    } while (Accept(','));
    Expect(')', kParenthesesExpected);
}

// --- expressions, from the loosest binding to the tightest

TExpressionPtr TParser::Expression()
{
    return Assignment();
}

/// Or an element of one.
bool IsVariable(const TExpression &expression)
{
    return expression.evaluate == EvalName || expression.evaluate == EvalIndex;
}

bool IsAssignment(const TToken &token)
{
    return token.Is('=') || token.Is(kMoveTo) || token.Is(kAddTo) || token.Is(kSubtractFrom)
           || token.Is(kMultiplyBy) || token.Is(kDivideBy);
}

TExpressionPtr TParser::Assignment()
{
    CheckNesting();
    TExpressionPtr target = Conditional();
    // In "a + b = 3" the left side is no variable. The = stays unread, and the caller fails there.
    if (!IsAssignment(Token()) || !IsVariable(*target))
        return target;
    // The ~ is no token of its own, so "a ~= b" arrives as an assignment. A target has been read,
    // so there is a character in front of the =.
    if (Token().Is('=') && mProgram.text[Token().start - 1] == '~')
        LogForLine("~= changes a value", ": != compares", Token().end);
    TExpressionPtr assignment = New(EvalAssignment);
    assignment->symbol = Token().symbol;
    Add(*assignment, std::move(target));
    Next();
    // Calls itself for the right side, so a = b = 3 is read as a = (b = 3).
    Add(*assignment, Assignment());
    assignment->changesVariables = true;
    return assignment;
}

// Puts a run of operators of one level into a single node: a - b + c becomes the parts a, b and c,
// where b has the joiner - and c the joiner +. Each part thus knows the sign in front of it, and
// the first has none. An operand without an operator is given back as it is, without a node around
// it.
TExpressionPtr TParser::Chain(TLevel operand, TOperators operators, TExpression::TEvaluate evaluate)
{
    TExpressionPtr first = (this->*operand)();
    TExpressionPtr chain;
    for (;;) {
        const TToken &token = Token();
        const bool goesOn = token.kind == kDelimiterToken
                            && std::find(operators.begin(), operators.end(), token.symbol) != operators.end();
        if (!goesOn)
            return chain ? std::move(chain) : std::move(first);
        if (!chain) {
            chain = New(evaluate);
            Add(*chain, std::move(first));
        }
        // Read before Next, which puts another token in its place.
        const int joiner = token.symbol;
        Next();
        Add(*chain, (this->*operand)());
        chain->parts.back()->joiner = joiner;
    }
}

TExpressionPtr TParser::Conditional()
{
    // Both operators share one level, unlike in C: a || b && c is a single chain of three parts.
    TExpressionPtr condition = Chain(&TParser::Relational, {kAnd, kOr}, EvalLogical);
    if (!Token().Is('?'))
        return condition;
    TExpressionPtr selection = New(EvalSelection);
    Add(*selection, std::move(condition));
    Next();
    // The parts are the condition, the value if it holds and the value if not. Tert builds the
    // same order, as EvalSelection serves both.
    Add(*selection, Assignment());
    if (!Token().Is(':'))
        Fail(kSyntaxError, ": Expected");
    Next();
    Add(*selection, Assignment());
    return selection;
}

TExpressionPtr TParser::Relational()
{
    TExpressionPtr left = Additive();
    const TToken &token = Token();
    // Takes one comparison: in a < b < c the second < is left for the caller, which fails there.
    // The test counts on the comparisons standing together from kLess to kNotEqual.
    if (token.kind != kDelimiterToken || token.symbol < kLess || token.symbol > kNotEqual)
        return left;
    TExpressionPtr comparison = New(EvalRelational);
    comparison->symbol = token.symbol;
    Add(*comparison, std::move(left));
    Next();
    Add(*comparison, Additive());
    return comparison;
}

TExpressionPtr TParser::Additive()
{
    return Chain(&TParser::Multiplicative, {'+', '-'}, EvalAdditive);
}

TExpressionPtr TParser::Multiplicative()
{
    return Chain(&TParser::Power, {'*', '/', '%'}, EvalMultiplicative);
}

/// A sign belongs to the whole power: -2**2 is -4.
TExpressionPtr TParser::Power()
{
    CheckNesting();
    // A text without a sign skips what follows, so the checks for members, brackets and powers
    // don't see it.
    if (Token().kind == kStringToken)
        return Atom();
    if (mProgram.text.midRef(mEnd, Token().start - mEnd).contains('~'))
        LogForLine("~ is left out", ": the opposite of a mask is 1 - mask", Token().end);

    int prefix = 0;
    // One sign is taken. In "- -a" Atom meets the second one and fails.
    if (Token().Is('!') || Token().Is('-') || Token().Is('+')) {
        prefix = Token().symbol;
        Next();
    }
    TExpressionPtr operand;
    if (Accept('(')) {
        operand = Assignment();
        Expect(')', kParenthesesExpected);
    } else {
        operand = Atom();
    }
    // Names have taken their members and indexes in Named already. What arrives here with a dot or
    // bracket behind it is a number, a parenthesis, a call or a member.
    if (Token().Is('.') || Token().Is(kArrow))
        Fail(kSyntaxError, "A member needs the name of a variable in front");
    if (Token().Is('['))
        Fail(kSyntaxError, "Brackets need the name of a variable in front");
    if (Accept(kPower)) {
        TExpressionPtr power = New(EvalPower);
        Add(*power, std::move(operand));
        // Calls itself for the exponent, so 2**3**2 is 2**9 = 512, and 2**-1 may have its sign.
        Add(*power, Power());
        operand = std::move(power);
    }
    // A plus changes nothing and gets no node.
    if (prefix != '-' && prefix != '!')
        return operand;
    TExpressionPtr result = New(EvalPrefix);
    result->symbol = prefix;
    Add(*result, std::move(operand));
    return result;
}

/// Letters behind it are passed over, and told when they aren't those of C.
TExpressionPtr TParser::Number(const TToken &token)
{
    Next();
    TExpressionPtr number = New(EvalNumber);
    const QByteArray text = token.text.toLatin1();
    char *end = nullptr;
    // Stops at the first character that doesn't belong to the number. The pointer leads into text,
    // which has to live until the letters have been taken from it.
    number->number = std::strtod(text, &end);
    // True only if the whole token consists of a number that fits 64 bits: 3 is whole, while 3.0,
    // 1e3 and 3f are not.
    token.text.toLongLong(&number->isWhole);
    // Above 2 to the power of 53 a double no longer holds each whole number. 9007199254740993 is
    // read as 9007199254740992 and told, while 9007199254740994 comes back unchanged and is not.
    if (number->isWhole && number->number > 1LL << 53 && QString::number(number->number, 'f', 0) != token.text)
        LogForLine(token.text + " is rounded", ": numbers have 15 digits, texts have all", token.end);
    const QString letters = QString(end).toLower();
    const bool areOfC =
        std::all_of(letters.begin(), letters.end(), [](QChar c) { return c == 'f' || c == 'l' || c == 'u'; });
    // Nothing behind the number counts as letters of C, so letters isn't empty below and its first
    // character can be looked at.
    if (!areOfC) {
        const QString hint = letters == "i" || letters == "j" ? ": the square root of -1 is complex(0, 1)"
                             : letters[0].isLetter()          ? ": a product needs its *"
                                                              : "";
        LogForLine(token.text + " is read as " + token.text.chopped(letters.size()), hint, token.end);
    }
    return number;
}

TExpressionPtr TParser::Atom()
{
    // A copy, since the branches call Next and still need the symbol and the text.
    const TToken token = Token();
    switch (token.kind) {
    case kNumberToken:
        return Number(token);
    case kStringToken: {
        Next();
        TExpressionPtr string = New(EvalString);
        string->text = TCharString(token.text).text;
        return string;
    }
    case kIdentifierToken:
        return Named();
    case kKeywordToken:
        if (token.IsTypeWord())
            return Declarators();
        if (token.symbol == kTertWord)
            return Tert();
        RefuseKeyword();
    case kDelimiterToken:
        if (token.symbol == kIncrement || token.symbol == kDecrement) {
            Next();
            if (Token().kind != kIdentifierToken)
                Fail(kNotAVariable);
            TExpressionPtr variable = Named();
            // Named can also give back a call, a member or a change of its own, as in ++a++. None
            // of these is a place that can be changed.
            if (!IsVariable(*variable))
                Fail(kNotAVariable);
            TExpressionPtr change = New(EvalIncrement);
            change->symbol = token.symbol;
            change->number = 1; // gives the new value
            Add(*change, std::move(variable));
            change->changesVariables = true;
            return change;
        }
        if (token.symbol == '[')
            Fail(kSyntaxError, "There are no lists: number a[3] declares an array");
        Fail(kNoExpression);
    default:
        Fail(kSyntaxError);
    }
}

/// A function with its arguments, after its name.
TExpressionPtr TParser::Call(const QString &word)
{
    // The word has been used, and the current token must be the (, which Arguments takes.
    TExpressionPtr call = New(EvalUserFunction);
    call->text = word;
    call->readsTarget = true;
    call->builtin = LookupBuiltin(word);
    // Built-in functions win over those of the script with the same name, as the constructor of
    // TScriptProgram logs.
    if (call->builtin) {
        call->evaluate = EvalBuiltin;
        call->isAngle = mIsAngle;
        // The flag holds for the arguments of this call alone, and the call keeps the one it was
        // found with. In exp(f(x)), with another built-in f, f is marked as an angle and x is read
        // without the mark; afterwards the flag is true again for the rest of the arguments of
        // exp.
        mIsAngle = QStringList{"exp", "sin", "cos"}.contains(word, Qt::CaseInsensitive);
        // The limit can be negative, and its size alone counts here.
        Arguments(*call, std::abs(call->builtin->most));
        mIsAngle = call->isAngle;
    } else {
        // Null for an unknown name. The call is kept all the same, unless there is advice for the
        // word.
        call->function = mProgram.FindUserFunction(word);
        if (const QString advice = AdviceFor(word, true); !call->function && !advice.isEmpty())
            Fail(kSyntaxError, advice);
        // The body may not have been read yet, so each call to a function of the script is taken
        // to change variables.
        call->changesVariables = true;
        Arguments(*call, kAnyArguments, kParenthesesExpected);
    }
    return call;
}

/// A variable with its indexes, a call, or a member call.
TExpressionPtr TParser::Named()
{
    const QString word = Token().text;
    Next();
    if (Token().Is('('))
        return Call(word);

    TExpressionPtr variable = New(EvalName);
    variable->name = ScriptName(word);
    variable->text = word;
    // Not 0 for a word with a formula, which then also counts as reading the target.
    variable->symbol = FormulaOf(word);
    variable->readsTarget = variable->symbol;
    // Each pair of brackets wraps what was read before, so a[1][2] is the element 2 of a[1].
    while (Token().Is('[')) {
        TExpressionPtr index = New(EvalIndex);
        Add(*index, std::move(variable));
        Indexes(*index);
        variable = std::move(index);
    }
    if (Token().Is('.') || Token().Is(kArrow))
        return Member(std::move(variable));
    if (Token().Is(kIncrement) || Token().Is(kDecrement)) {
        TExpressionPtr change = New(EvalIncrement);
        change->symbol = Token().symbol;
        Next();
        Add(*change, std::move(variable));
        change->changesVariables = true;
        return change;
    }
    return variable;
}

TExpressionPtr TParser::Member(TExpressionPtr object)
{
    Next();
    // Behind a dot a keyword can't be mistaken for a statement, so it may be the name of a member.
    if (Token().kind != kIdentifierToken && Token().kind != kKeywordToken)
        Fail(kSyntaxError);
    const QString word = Token().text;
    Next();
    TExpressionPtr member = New(EvalMember);
    member->text = word;
    member->symbol = Token().Is('('); // without a list there is no call
    Add(*member, std::move(object));
    if (member->symbol)
        Arguments(*member, kAnyArguments);
    return member;
}

void TParser::FailTooMany(const TExpression &call, int most) const
{
    const QString count = most == 0 ? "no arguments" : most == 1 ? "one argument" : QString("at most %1 arguments").arg(most);
    Fail(kSyntaxError, call.text + " takes " + count);
}

void TParser::Arguments(TExpression &call, int most, int malformed)
{
    Next();
    for (int count = 0; !Token().Is(')');) {
        // Strikes only when no arguments are allowed, as in f(1) with a limit of 0. With higher
        // limits the comma behind the last one allowed is caught further down.
        if (count++ == most)
            FailTooMany(call, most);
        // A comma where a value should stand leaves the argument out: f(, 2) has a null part and
        // then 2, so 2 stays the second one.
        Add(call, Token().Is(',') ? nullptr : Assignment());
        if (count == most && Token().Is(','))
            FailTooMany(call, most);
        // A comma is used here, so f(1, ) ends its loop with one argument, if the limit allows
        // more.
        if (!Token().Is(')') && (count == most || !Accept(',')))
            Fail(count < most ? malformed : int(kParenthesesExpected));
    }
    Next();
    call.end = mEnd;
}

void TParser::Indexes(TExpression &index)
{
    // The joiner of each part is the sign in front of it: a[1:2, 3] gives the joiners [, : and ,
    // in this order. The sign is kept before Next uses it up.
    int separator = '[';
    do {
        Next();
        Add(index, Assignment());
        index.parts.back()->joiner = separator;
        separator = Token().symbol;
    } while (Token().Is(',') || Token().Is(':'));
    // The variable itself is the first part, so two parts mean a single index, behind which a
    // comma was possible too.
    Expect(']', index.parts.size() == 2 ? kCommaExpected : kParenthesesExpected);
    index.end = mEnd;
}

TExpressionPtr TParser::Tert()
{
    Next();
    TExpressionPtr selection = New(EvalSelection);
    Expect('(', kParenthesesExpected);
    Add(*selection, Assignment());
    Expect(',', kCommaExpected);
    Add(*selection, Assignment());
    Expect(',', kCommaExpected);
    Add(*selection, Assignment());
    Expect(')', kParenthesesExpected);
    return selection;
}

/// A type word and what it declares: each part has a name, its form as joiner ('[',
/// '(', '=', kMoveTo or 0) and the values that belong to it. "int(x)" and "realimage(…)"
/// call the functions of these names.
TExpressionPtr TParser::Declarators()
{
    const QString type = Token().text;
    TExpressionPtr declaration = New(EvalDeclaration);
    declaration->symbol = Token().symbol;
    declaration->changesVariables = true;
    do {
        Next();
        // Holds for the first word only. Next has used the type word, so Call finds the ( as its
        // current token.
        if (Token().Is('(') && declaration->parts.empty() && LookupBuiltin(type))
            return Call(type);
        if (Token().kind == kKeywordToken)
            RefuseKeyword();
        if (Token().kind != kIdentifierToken)
            Fail(Token().Is(kTextEnd) ? kNoExpression : kSemicolonExpected);
        const QString word = Token().text;
        Next();
        // Made without New, since it gets no function to carry it out: it only holds the name and
        // values for the declaration around it.
        auto variable = std::make_unique<TExpression>();
        variable->name = ScriptName(word);
        variable->text = word;
        // A copy, because its symbol is needed below, when the values behind it have been read.
        const TToken form = Token();
        if (form.Is('[')) {
            Next();
            Add(*variable, Assignment());
            Expect(']', kParenthesesExpected);
        } else if (form.Is('(')) {
            const int type = declaration->symbol;
            if (type == kStringType || type >= kStackType)
                Fail(kSemicolonExpected);
            Arguments(*variable, kAnyArguments);
        } else if (form.Is('=') || form.Is(kMoveTo)) {
            Next();
            Add(*variable, Assignment());
        }
        // The parenthesis is kept as the form even when nothing stands in it. A plain name keeps
        // the joiner it was made with.
        if (!variable->parts.empty() || form.Is('('))
            variable->joiner = form.symbol;
        variable->end = mEnd;
        Add(*declaration, std::move(variable));
    } while (Token().Is(','));
    return declaration;
}

} // namespace

// --- the program

TScriptProgram::TScriptProgram(const QString &source) : text(WithoutComments(source))
{
    // Positions found in the text without comments are used on the source to count lines, so
    // WithoutComments has to keep each character in its place.
    const std::vector<int> declarations = Prescan();
    for (const TUserFunction &function : mFunctions) {
        if (LookupBuiltin(function.name))
            WriteToLog(QString("The function %1 in line %2 is not used: a built-in one has this name\n")
                           .arg(function.name)
                           .arg(LineOf(source, function.start)));
    }
    const int unclosed = UnclosedBrace(source, text);
    // Prescan finds functions outside braces only, so an unclosed block in front of main hides it.
    // The brace is named then, and not a missing main.
    if (unclosed >= 0 && !mFunctions.empty() && !FindUserFunction("main"))
        throw TParseError{kUnbalancedBraces, unclosed + 1, "A } is missing for this {"};
    if (unclosed >= 0)
        WriteToLog(QString("A } is missing for the { in line %1: what follows its block runs inside it\n")
                       .arg(LineOf(source, unclosed)));
    if (FindUserFunction("main")) {
        // Each declaration gets a parser of its own, which reads one statement from the type word
        // on. The bodies of the functions wait for Parse.
        for (const int start : declarations)
            globals.push_back(TParser(*this, start).Body());
        if (mLeftOut >= 0)
            WriteToLog(QString("Line %1 is left out: it stands outside the functions and declares nothing\n")
                           .arg(LineOf(source, mLeftOut)));
        return;
    }
    for (const TUserFunction &function : mFunctions) { // "switch (x) { }" looks like one
        if (const QString advice = AdviceFor(function.name, true); !advice.isEmpty())
            throw TParseError{kSyntaxError, function.start, advice};
    }
    if (!mFunctions.empty())
        throw TParseError{kFunctionUndefined, mFunctions.front().start, "The function main is missing"};
    // No functions were found, so the whole text becomes the body of main.
    TUserFunction &main = mFunctions.emplace_back();
    main.name = "main";
    main.body = TParser(*this, 0).Script();
    // Keeps Parse from reading this text again as a list of parameters.
    main.isParsed = true;
}

/// Collects the functions and gives the positions of the global declarations, which
/// can then call them all.
std::vector<int> TScriptProgram::Prescan()
{
    constexpr int kMostFunctions = 1000;
    std::vector<int> declarations;
    TTokenizer tokens(text);
    int braces = 0, parentheses = 0;
    TToken before;
    for (TToken token = tokens.GetToken(); !token.Is(kTextEnd); token = tokens.GetToken()) {
        // True at the beginning of a statement outside braces, as long as nothing has been left
        // out yet: mLeftOut keeps the first such place, and the log speaks of one line.
        const bool isFirst = mLeftOut < 0 && braces == 0 && (before.end == 0 || before.EndsStatement());
        if (token.kind == kBraceToken) {
            // A superfluous } doesn't bring the count below 0, or the functions behind it would
            // seem to stand inside a block. Open parentheses are forgotten at braces and
            // semicolons for a similar reason.
            braces = std::max(0, braces + (token.symbol == '{' ? 1 : -1));
            parentheses = 0;
        } else if (token.Is(';')) {
            parentheses = 0;
        } else if (token.Is('(') || token.Is(')')) {
            parentheses += token.symbol == '(' ? 1 : -1;
        } else if (braces == 0 && parentheses <= 0 && token.kind == kIdentifierToken) {
            // The tokenizer is handed over as a copy, so looking ahead doesn't move this one. A
            // name behind a dot is a member and begins no function.
            const int start = before.Is('.') ? 0 : FunctionStart(tokens);
            if (start > 0) {
                if (int(mFunctions.size()) == kMostFunctions)
                    throw TParseError{kSyntaxError, start, "A script can have 1000 functions"};
                TUserFunction &function = mFunctions.emplace_back();
                function.name = token.text;
                function.start = start;
                if (before.IsTypeWord())
                    function.type = before.symbol;
                // Ends for sure, as FunctionStart has seen the brace. Skipping the parameters
                // keeps their type words from looking like global declarations, and the brace is
                // put back so that the loop counts it.
                while (!tokens.GetToken().IsBrace('{')) {
                }
                tokens.PutBack();
            } else if (before.IsTypeWord()) {
                // Noted once for "number a, b": in front of b stands a comma and no type word, and
                // the parser reads the whole list from the type on.
                declarations.push_back(before.start);
            } else if (isFirst) {
                mLeftOut = token.start;
            }
        } else if (isFirst && token.kind == kKeywordToken && token.symbol >= kIfWord) {
            mLeftOut = token.start;
        }
        before = token;
    }
    return declarations;
}

/// Where the parameters begin when "(…)" and a block follow, else 0.
int TScriptProgram::FunctionStart(TTokenizer tokens) const
{
    if (!tokens.GetToken().Is('('))
        return 0;
    // Behind the (, so a start that was found is greater than 0, and 0 is free to mean none.
    const int start = tokens.position;
    for (int depth = 1; depth > 0;) {
        const TToken &token = tokens.GetToken();
        // A list of parameters has no braces, so this is something else, or a parenthesis that
        // isn't closed.
        if (token.Is(kTextEnd) || token.kind == kBraceToken)
            return 0;
        depth += token.Is('(') - token.Is(')');
    }
    // The block may begin on a later line.
    while (tokens.GetToken().Is(kLineEnd)) {
    }
    return tokens.Token().IsBrace('{') ? start : 0;
}

TUserFunction *TScriptProgram::FindUserFunction(const QString &name)
{
    const auto found = std::find_if(mFunctions.begin(), mFunctions.end(),
                                    [&name](const TUserFunction &function) { return function.name == name; });
    // Of several functions with one name the first is found. The comparison tells capitals from
    // small letters.
    return found == mFunctions.end() ? nullptr : &*found;
}

void TScriptProgram::Parse(TUserFunction &function)
{
    // Makes repeated calls cheap and keeps the trees that exist.
    if (function.isParsed)
        return;
    TParser parser(*this, function.start);
    parser.Parameters(function);
    // Goes on where Parameters stopped, behind the ). Errors in the parameters are thrown to the
    // caller, those in the body become statements that tell them.
    function.body = parser.Body();
    // Set last, so a function whose parameters failed is read again by the next call.
    function.isParsed = true;
}
