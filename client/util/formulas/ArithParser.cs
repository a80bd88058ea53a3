using System.Globalization;

namespace Kestrun;

/// <summary>
/// Evaluates formulas of the form "key = expression" and stores the result under the key. A subclass defines where the
/// variables are stored. An instance can evaluate several formulas, one after the other.
/// </summary>
public abstract class ArithParser
{
    // These messages are given. They say that an expression has a wrong format, and that an operator is unknown.
    private const string INVALID_EXPRESSION = "表达式格式错误";
    private const string UNKNOWN_OPERATOR = "未知操作符 ";

    /// <summary>A part of the postfix notation: either a value, or an operator if there is one.</summary>
    private readonly record struct Item(float Value, string? Operation);

    private readonly List<Item> mPostfixExpression = [];
    private readonly Stack<string> mPostfixStack = new();
    private readonly Stack<float> mCalStack = new();

    /// <summary>
    /// The key of the formula that was evaluated last. The first part of a formula is always its key, even if no equals
    /// sign follows.
    /// </summary>
    public string resultKey { get; private set; } = "";

    public abstract float GetValue(string word);

    public abstract void SetValue(string word, float value);

    /// <summary>
    /// Evaluates a formula, stores the result under its key and returns it. Returns 0 if the formula is invalid.
    /// </summary>
    public virtual float Parse(string? expression)
    {
        if (string.IsNullOrEmpty(expression))
            return 0;

        GenPostfixExpression(expression);
        bool isBlank = resultKey.Length == 0 && mPostfixExpression.Count == 0;
        if (isBlank)
            return 0;

        float value = CalculatePostfixExpression();
        if (resultKey.Length > 0)
            SetValue(resultKey, value);
        return value;
    }

    /// <summary>
    /// Evaluates a formula like <see cref="Parse"/>, and rounds the result down. For example, -1.5 becomes -2.
    /// </summary>
    public int ParseToInt(string? expression) => (int)MathF.Floor(Parse(expression));

    protected static void GetArithParts(string expression, out string[] texts, out ArithPartType[] types) =>
        ArithTokenizer.Split(expression, out texts, out types);

    /// <summary>Converts a formula to postfix notation, and replaces its variables by their current values.</summary>
    protected void GenPostfixExpression(string expression)
    {
        string[]? texts = ArithCache.GetContexts(expression);
        ArithPartType[]? types = ArithCache.GetTypes(expression);
        if (texts == null || types == null)
        {
            GetArithParts(expression, out texts, out types);
            ArithCache.AddContexts(expression, texts);
            ArithCache.AddTypes(expression, types);
        }

        // The first part is always the key, even without an equals sign: "a + 1" also stores its result in "a".
        resultKey = texts.Length > 0 ? texts[0] : "";
        mPostfixExpression.Clear();
        mPostfixStack.Clear();

        // Begin after the equals sign, or with the first part if there is no equals sign.
        int start = Array.IndexOf(types, ArithPartType.Equal) + 1;
        for (int i = start; i < texts.Length; i++)
        {
            switch (types[i])
            {
                case ArithPartType.Number:
                    AddValue(float.Parse(texts[i], CultureInfo.InvariantCulture));
                    break;
                case ArithPartType.Word:
                    AddValue(GetValue(texts[i]));
                    break;
                case ArithPartType.Operation:
                    ProcessOperator(texts[i], expression);
                    break;
            }
        }
        while (mPostfixStack.TryPop(out string? operation))
            AddOperator(operation);
    }

    private void ProcessOperator(string operation, string expression)
    {
        if (operation == ")")
        {
            // The expression in parentheses ends here, so add its remaining operators.
            string inner = PopOperator(expression);
            while (inner != "(")
            {
                AddOperator(inner);
                inner = PopOperator(expression);
            }
            return;
        }
        if (operation != "(")
        {
            // Operators with the same priority are applied from left to right, so 2 ^ 3 ^ 2 is 64.
            int priority = GetOperationPriority(operation);
            while (mPostfixStack.TryPeek(out string? top) && GetOperationPriority(top) >= priority)
                AddOperator(mPostfixStack.Pop());
        }
        mPostfixStack.Push(operation);
    }

    private string PopOperator(string expression) => mPostfixStack.TryPop(out string? operation)
        ? operation
        : throw new FormatException($"The formula \"{expression}\" closes a parenthesis that it didn't open.");

    private void AddValue(float value) => mPostfixExpression.Add(new Item(value, Operation: null));

    private void AddOperator(string operation) => mPostfixExpression.Add(new Item(Value: 0, operation));

    protected float CalculatePostfixExpression()
    {
        mCalStack.Clear();
        foreach (Item item in mPostfixExpression)
        {
            if (item.Operation == null)
            {
                mCalStack.Push(item.Value);
                continue;
            }
            if (mCalStack.Count < 2)
            {
                OnInvalidFormula("Lexical:" + INVALID_EXPRESSION);
                return 0;
            }
            float right = mCalStack.Pop();
            float left = mCalStack.Pop();
            mCalStack.Push(Calculate(item.Operation, left, right));
        }
        // Several values remain if an operator between them is missing, as in "2 3". The last value is then the result.
        if (mCalStack.Count != 1)
            OnInvalidFormula(INVALID_EXPRESSION, isMinor: true);
        return mCalStack.TryPeek(out float result) ? result : 0;
    }

    /// <summary>
    /// Called if a formula is invalid. Logs an error, so that the game can continue. A subclass that only checks
    /// formulas can throw an exception instead.
    /// </summary>
    /// <param name="isMinor">True if there is a result, but a part of the formula was ignored.</param>
    protected virtual void OnInvalidFormula(string problem, bool isMinor = false)
    {
        if (isMinor)
            LogHelper.Assert(false, problem);
        else
            LogHelper.Error(problem);
    }

    private float Calculate(string operation, float left, float right)
    {
        switch (operation)
        {
            case "+": return left + right;
            case "-": return left - right;
            case "*": return left * right;
            case "/": return left / right;
            case "%": return left % right;
            case "^": return MathF.Pow(left, right);
            default:
                OnInvalidFormula(UNKNOWN_OPERATOR + operation);
                return 0;
        }
    }

    public static int GetOperationPriority(string operation) => operation switch
    {
        "(" or ")" => 0,
        "+" or "-" => 1,
        "*" or "/" or "%" => 2,
        "^" => 3,
        _ => -1,
    };
}
