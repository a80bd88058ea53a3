using System.Numerics;

namespace Lua;

/// <summary>
/// The first calls between C# and Lua load and compile much that all later ones share. Done here, in the background,
/// that doesn't hold up the first window.
/// </summary>
public static class LuaWarmUp
{
    private const string CODE = """
        local sample = Sample("a")
        sample.Name = sample.Name .. "b"
        sample.Count, sample.Size, sample.IsOn = 1, 1.5, true
        sample.Place = Vector2(1, 2) + sample.Place
        sample:Link(sample:Find("a", sample.Count, sample.Size, sample.IsOn))
        sample:Get(Sample)
        sample.Changed:AddListener(function() end)
        local fine, problem = pcall(sample.Find, sample)
        """;

    private static readonly Lazy<Task> mDone = new(() => Task.Run(Run));

    /// <summary>Begins, unless that has been done; nobody needs to wait for it.</summary>
    public static Task Begin() => mDone.Value;

    /// <summary>Makes ready, in the background, what these scripts will use of the classes that they know.</summary>
    public static Task Prepare(IEnumerable<byte[]> scripts)
    {
        byte[][] all = [.. scripts];
        return Task.Run(() =>
        {
            var names = new Foresight();
            foreach (byte[] script in all)
                names.Read(script);
            names.Compile(ScriptClass.Known());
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

    private sealed class Sample(string name)
    {
        public string Name { get; set; } = name;
        public int Count { get; set; }
        public float Size { get; set; }
        public bool IsOn { get; set; }
        public Vector2 Place { get; set; }
        public Sample? Next { get; private set; }

        public event Action? Changed;

        public Sample? Find(string name, int count, float size, bool isOn) => count == size && isOn ? null : this;
        public T? Get<T>() where T : class => this as T;

        public void Link(Sample? next)
        {
            Next = next;
            Changed?.Invoke();
        }
    }
}
