using System.Numerics;

namespace Lua;

/// <summary>
/// Makes some typical calls between C# and Lua in the background. The first calls of this kind are slow, because they
/// load and compile much code that all later calls use. Without this, they would delay the first window.
/// </summary>
public static class LuaWarmUp
{
    private const string CODE = """
        local sample = Sample("a")
        sample.Name = sample.Name .. "b"
        sample.Count, sample.Size, sample.IsOn = 1, 1.5, true
        sample.Position = Vector2(1, 2) + sample.Position
        sample:Link(sample:Find("a", sample.Count, sample.Size, sample.IsOn))
        sample:Get(Sample)
        sample.Changed:AddListener(function() end)
        -- A call with missing arguments, because errors need code of their own.
        local isSuccess, problem = pcall(sample.Find, sample)
        """;

    private static readonly Lazy<Task> mWarmUp = new(() => Task.Run(Run));

    /// <summary>
    /// Starts the calls, unless they have been started already. The caller needn't wait for the result.
    /// </summary>
    public static Task Start() => mWarmUp.Value;

    /// <summary>
    /// Compiles, in the background, the members whose names are in the given scripts. Otherwise their first calls would
    /// be slow.
    /// </summary>
    public static Task PrepareScripts(IEnumerable<byte[]> scripts)
    {
        byte[][] all = [.. scripts];
        return Task.Run(() =>
        {
            var precompiler = new ScriptPrecompiler();
            foreach (byte[] script in all)
                precompiler.AddNames(script);
            precompiler.Compile(ScriptClass.GetKnownTypes());
        });
    }

    private static void Run()
    {
        var machine = new LuaMachine(_ => { });
        machine.Export(typeof(Sample), nameof(Sample));
        machine.Export(typeof(Vector2), nameof(Vector2));
        machine.Run(CODE);
        machine.Close();
    }

    /// <summary>A class with members of the kinds that scripts use most.</summary>
    private sealed class Sample(string name)
    {
        public string Name { get; set; } = name;
        public int Count { get; set; }
        public float Size { get; set; }
        public bool IsOn { get; set; }
        public Vector2 Position { get; set; }
        public Sample? Next { get; private set; }

        public event Action? Changed;

        // The results of these methods don't matter. They only have parameters of the most frequent types.
        public Sample? Find(string name, int count, float size, bool isOn) => count == size && isOn ? null : this;
        public T? Get<T>() where T : class => this as T;

        public void Link(Sample? next)
        {
            Next = next;
            Changed?.Invoke();
        }
    }
}
