using System.Collections;
using Engine;

namespace Lua.Tests;

/// <summary>The base of tests that run scripts. The scripts can use the classes in this file and some others.</summary>
[Collection("scripts")]
public abstract class ScriptTest : IDisposable
{
    protected readonly LuaMachine mMachine;
    /// <summary>All errors of scripts that the machine has reported.</summary>
    protected readonly List<string> mErrors = [];

    protected ScriptTest()
    {
        mMachine = new LuaMachine(mErrors.Add);
        mMachine.Export(typeof(Sample), "Test.Sample");
        mMachine.Export(typeof(BrokenCollection), "Test.BrokenCollection");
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

    /// <summary>
    /// Returns the value of an expression, or the result of a script that contains "return". Afterwards the global
    /// variable "result" contains it, too.
    /// </summary>
    protected T Evaluate<T>(string code)
    {
        string body = code.Contains("return", StringComparison.Ordinal) ? code : "return " + code;
        Assert.True(mMachine.Run($"result = (function() {body} end)()", "test"), string.Join("\n", mErrors));
        Assert.True(mMachine.Run("function getResult() return result end"));
        using LuaTable globals = mMachine.GetGlobals();
        using LuaFunction getResult = globals.Get<LuaFunction>("getResult");
        return getResult.CallWithResult<T>();
    }

    /// <summary>Runs a script that must end with an error, and returns this error.</summary>
    protected string RunAndGetError(string code)
    {
        mErrors.Clear();
        Assert.False(mMachine.Run(code, "test"));
        return Assert.Single(mErrors);
    }
}

public enum Mood { Calm, Wild = 7 }

/// <summary>A collection whose items can't be read.</summary>
public sealed class BrokenCollection : IEnumerable
{
    public int Count => 1;
    public IEnumerator GetEnumerator() => throw new InvalidOperationException("broken on purpose");
}

/// <summary>A class with members of all kinds that scripts can use.</summary>
public class Sample
{
    public const int LIMIT = 12;

    public static Sample? Last { get; set; }
    public static int CreatedCount { get; private set; }

    public int Count;
    public readonly int Fixed = 3;

    public Sample() => CreatedCount++;
    public Sample(string name) : this() => Name = name;

    public string? Name { get; set; }
    public Mood Mood { get; set; }
    public Vector3 Position { get; set; }
    public Color Color { get; set; }
    public int WriteOnly { set => Count = value; }
    public Action<int>? Handler { get; set; }
    public object? Anything { get; set; }
    public int? Optional { get; set; }

    public event Action<string>? Named;
    public event Action? Done;

    public int ListenerCount => (Named?.GetInvocationList().Length ?? 0) + (Done?.GetInvocationList().Length ?? 0);

    public static int Add(int a, int b, int c = 100) => a + b + c;
    public static string GetOverload(int value) => "int";
    public static string GetOverload(double value) => "double";
    public static string GetOverload(string value) => "string";
    public static string GetOverload(Sample value) => "Sample";
    public static string GetOverload(int a, int b) => "two ints";

    /// <summary>Splits a number below 100 into its digits. Returns true if it isn't 0.</summary>
    public static bool SplitDigits(int value, out int tens, out int ones)
    {
        tens = value / 10;
        ones = value % 10;
        return value > 0;
    }

    public static string Join(string separator, params object[] parts) => string.Join(separator, parts);
    public static int Sum(int[] numbers) => numbers.Sum();
    public static string JoinKeys(Dictionary<string, string> pairs) => string.Join(",", pairs.Keys.Order());
    public static string GetNameOf<T>() => typeof(T).Name;
    public static string GetName(Type type) => type.Name;
    public static object? Echo(object? value) => value;
    public static int Apply(Func<int, int> function, int value) => function(value);

    public void Throw(string text) => throw new InvalidOperationException(text);
    public void RaiseNamed(string name) => Named?.Invoke(name);
    public void RaiseDone() => Done?.Invoke();
}
