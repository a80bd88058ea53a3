using System.Globalization;

namespace Kestrun;

/// <summary>
/// Evaluates formulas of the form "key = expression" over named numbers, and stores the result under the key. Where the
/// numbers live is up to the subclass. One instance serves any number of formulas, one after the other.
/// </summary>
public abstract class ArithParser
{
    private readonly record struct Item(float Value, string? Operation);

    private readonly List<Item> mPostfixExpression = [];
    private readonly Stack<string> mPostfixStack = new();
    private readonly Stack<float> mCalStack = new();

    /// <summary>The key of the last formula: its first piece, with or without an equals sign behind it.</summary>
    public string resultKey { get; private set; } = "";

    public abstract float GetValue(string word);

    public abstract void SetValue(string word, float value);

    /// <summary>
    /// Evaluates a formula, stores its result under its key and returns it. A malformed one is worth 0.
    /// </summary>
    public virtual float Parse(string? expression)
    {
        if (string.IsNullOrEmpty(expression))
            return 0;

        GenPostfixExpression(expression);
        if (resultKey.Length == 0 && mPostfixExpression.Count == 0)
            return 0;

        float value = CalculatePostfixExpression();
        if (resultKey.Length > 0)
            SetValue(resultKey, value);
        return value;
    }

    /// <summary>The result rounded down, below zero as well.</summary>
    public int ParseToInt(string? expression) => (int)MathF.Floor(Parse(expression));

    protected static void GetArithParts(string expression, out string[] texts, out ArithPartType[] types) =>
        ArithTokenizer.Split(expression, out texts, out types);

    /// <summary>Puts the formula into postfix order, with the present values of its variables.</summary>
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

        resultKey = texts.Length > 0 ? texts[0] : "";
        mPostfixExpression.Clear();
        mPostfixStack.Clear();
        for (int i = Array.IndexOf(types, ArithPartType.Equal) + 1; i < texts.Length; i++)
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
                    PlaceOperation(texts[i], expression);
                    break;
            }
        }
        while (mPostfixStack.TryPop(out string? operation))
            AddOperation(operation);
    }

    private void PlaceOperation(string operation, string expression)
    {
        if (operation == ")")
        {
            while (PopOperation(expression) is var inner && inner != "(")
                AddOperation(inner);
            return;
        }
        if (operation != "(")
        {
            // Equal ranks leave too, so that everything groups from the left: 2 ^ 3 ^ 2 is 64.
            int priority = GetOperationPriority(operation);
            while (mPostfixStack.TryPeek(out string? top) && GetOperationPriority(top) >= priority)
                AddOperation(mPostfixStack.Pop());
        }
        mPostfixStack.Push(operation);
    }

    private string PopOperation(string expression) => mPostfixStack.TryPop(out string? operation)
        ? operation
        : throw new FormatException($"The formula \"{expression}\" closes a parenthesis that it didn't open.");

    private void AddValue(float value) => mPostfixExpression.Add(new Item(value, null));

    private void AddOperation(string operation) => mPostfixExpression.Add(new Item(0, operation));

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
                OnMalformed("Lexical:表达式格式错误");
                return 0;
            }
            float right = mCalStack.Pop();
            float left = mCalStack.Pop();
            mCalStack.Push(Calculate(item.Operation, left, right));
        }
        if (mCalStack.Count != 1)
            OnMalformed("表达式格式错误", isMinor: true);
        return mCalStack.TryPeek(out float result) ? result : 0;
    }

    /// <summary>The game goes on with what it has. Whoever only tries a formula may throw instead.</summary>
    /// <param name="isMinor">There is a result, though not of all that was written.</param>
    protected virtual void OnMalformed(string problem, bool isMinor = false)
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
                OnMalformed("未知操作符 " + operation);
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
