using Engine;

namespace Lua.Tests;

/// <summary>A machine with a few classes to play with. What scripts complain about is kept.</summary>
[Collection("scripts")]
public abstract class ScriptTest : IDisposable
{
    protected readonly LuaMachine mMachine;
    protected readonly List<string> mErrors = [];

    protected ScriptTest()
    {
        mMachine = new LuaMachine(mErrors.Add);
        mMachine.Export(typeof(Sample), "Test.Sample");
        mMachine.Export(typeof(Torn), "Test.Torn");
        mMachine.Export(typeof(Mood), "Test.Mood");
        mMachine.Export(typeof(List<int>), "ListInt");
        mMachine.Export(typeof(Dictionary<int, string>), "DictIntStr");
        mMachine.Export(typeof(string), "String");
        mMachine.Export(typeof(Vector3), "Vector3");
        mMachine.Export(typeof(Color), "Engine.Color");
        mMachine.Export(typeof(Color32), "Engine.Color32");
    }

    public void Dispose()
    {
        mMachine.Close();
        GC.SuppressFinalize(this);
    }

    /// <summary>What an expression or a chunk gives.</summary>
    protected T Ask<T>(string code)
    {
        string body = code.Contains("return", StringComparison.Ordinal) ? code : "return " + code;
        Assert.True(mMachine.Run($"answer = (function() {body} end)()", "test"), string.Join("\n", mErrors));
        Assert.True(mMachine.Run("function ask() return answer end"));
        using LuaTable globals = mMachine.GetGlobals();
        using LuaFunction ask = globals.Get<LuaFunction>("ask");
        return ask.CallWithResult<T>();
    }

    /// <summary>The error that a chunk ends with.</summary>
    protected string Fail(string code)
    {
        mErrors.Clear();
        Assert.False(mMachine.Run(code, "test"));
        return Assert.Single(mErrors);
    }
}

public enum Mood { Calm, Wild = 7 }

/// <summary>A collection that breaks when somebody looks into it.</summary>
public sealed class Torn : System.Collections.IEnumerable
{
    public int Count => 1;
    public System.Collections.IEnumerator GetEnumerator() => throw new InvalidOperationException("torn");
}

/// <summary>Members of every shape.</summary>
public class Sample
{
    public const int LIMIT = 12;

    public static Sample? Last { get; set; }
    public static int Created { get; private set; }

    public int Count;
    public readonly int Fixed = 3;

    public Sample() => Created++;
    public Sample(string name) : this() => Name = name;

    public string? Name { get; set; }
    public Mood Mood { get; set; }
    public Vector3 Place { get; set; }
    public Color Ink { get; set; }
    public int Secret { set => Count = value; }
    public Action<int>? Handler { get; set; }
    public object? Anything { get; set; }
    public int? Maybe { get; set; }

    public event Action<string>? Named;
    public event Action? Done;

    public int Listeners => (Named?.GetInvocationList().Length ?? 0) + (Done?.GetInvocationList().Length ?? 0);

    public static int Add(int a, int b, int c = 100) => a + b + c;
    public static string Which(int value) => "int";
    public static string Which(double value) => "number";
    public static string Which(string value) => "text";
    public static string Which(Sample value) => "sample";
    public static string Which(int a, int b) => "two";
    public static bool Split(int value, out int tens, out int ones) => (tens = value / 10) + (ones = value % 10) > 0;
    public static string Join(string by, params object[] parts) => string.Join(by, parts);
    public static int Sum(int[] numbers) => numbers.Sum();
    public static string Keys(Dictionary<string, string> pairs) => string.Join(",", pairs.Keys.Order());
    public static string NameOf<T>() => typeof(T).Name;
    public static string Describe(Type type) => type.Name;
    public static object? Echo(object? value) => value;
    public static int Apply(Func<int, int> call, int value) => call(value);

    public void Throw(string text) => throw new InvalidOperationException(text);
    public void RaiseNamed(string name) => Named?.Invoke(name);
    public void RaiseDone() => Done?.Invoke();
}
