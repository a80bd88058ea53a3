using Xunit;

namespace Engine.Tests.Objects;

public sealed class CopyTests : WorldTest
{
    public CopyTests() => Probe.Calls.Clear();

    [Fact]
    public void A_copy_has_the_same_tree_flags_and_settings_and_shares_assets()
    {
        SceneObject source = BuildSource();
        SceneObject copy = SceneObject.Copy(source);
        Transform child = copy.Transform.Find("child")!;
        var holder = copy.GetComponent<Holder>()!;

        Assert.Equal(("source", 5, "tag", true), (copy.Name, copy.Layer, copy.Tag, copy.ActiveSelf));
        Assert.False(child.SceneObject.ActiveSelf);
        Assert.Equal(new(1, 2, 3), child.LocalPosition);
        Assert.False(child.GetComponent<Holder>()!.Enabled);
        Assert.Equal((7, Vector3.One), (holder.Number, holder.Place));
        Assert.Same(source.GetComponent<Holder>()!.Text, holder.Text);

        Assert.Same(child, holder.Node);
        Assert.Same(child.SceneObject, holder.Things[0]);
        Assert.NotSame(source.GetComponent<Holder>()!.Numbers, holder.Numbers);
        Assert.Equal([1, 2], holder.Numbers);
        Assert.Same(child, holder.Data!.Node);
        Assert.Null(holder.Call);
        Assert.Equal(0, holder.Derived);
    }

    [Fact]
    public void What_lies_outside_the_tree_stays_as_it_is_and_a_doomed_component_stays_behind()
    {
        Transform outside = new SceneObject("outside").Transform;
        SceneObject source = BuildSource();
        source.GetComponent<Holder>()!.Node = outside;
        EngineObject.Destroy(source.AddComponent<Probe>());
        SceneObject copy = SceneObject.Copy(source, outside);
        Assert.Same(outside, copy.GetComponent<Holder>()!.Node);
        Assert.Same(outside, copy.Transform.Parent);
        Assert.Null(copy.GetComponent<Probe>());
    }

    [Fact]
    public void A_template_sleeps_and_its_copies_wake_all_created_before_any_is_enabled()
    {
        Template template = Template.Build("t", () =>
        {
            Probe a = Probe.Add("a");
            Probe.Add("b", a.Transform);
            Probe.Add("off", a.Transform).SceneObject.SetActive(false);
            return a.SceneObject;
        });
        Step();
        Assert.Equal("", Probe.Take());
        Assert.Null(SceneObject.Find("a"));

        SceneObject copy = template.Instantiate();
        Assert.Equal("a.created b.created off.created a.enabled b.enabled", Probe.Take());
        Assert.Same(copy, SceneObject.Find("a"));
        Step();
        Assert.StartsWith("a.start b.start a.frame", Probe.Take(), StringComparison.Ordinal);

        var inactive = new SceneObject("parent");
        inactive.SetActive(false);
        template.Instantiate(inactive.Transform);
        Assert.Equal("a.created b.created off.created", Probe.Take());
    }

    public static TheoryData<Type> Components =>
    [
        .. typeof(Component).Assembly.GetExportedTypes()
            .Where(type => type.IsAssignableTo(typeof(Component)) && !type.IsAbstract),
    ];

    /// <summary>A setting that says more than it is told by itself would change the copy, or fail.</summary>
    [Theory]
    [MemberData(nameof(Components))]
    public void Every_component_of_the_engine_is_copied_as_it_is(Type type)
    {
        var source = new SceneObject("source");
        source.SetActive(false);
        Component component = source.AddComponent(type);
        Component copy = SceneObject.Copy(source).GetComponent(type)!;
        foreach (Setting setting in Setting.GetAll(type))
            if (setting.IsCopied && setting.Type.IsValueType)
                Assert.Equal(Get(component, setting), Get(copy, setting));

        static object? Get(Component component, Setting setting) =>
            component.GetType().GetProperty(setting.Name)?.GetValue(component) ??
            component.GetType().GetField(setting.Name)?.GetValue(component);
    }

    private static SceneObject BuildSource()
    {
        var source = new SceneObject("source") { Layer = 5, Tag = "tag" };
        Transform child = new SceneObject("child").Transform;
        child.SetParent(source.Transform);
        child.LocalPosition = new(1, 2, 3);
        child.SceneObject.AddComponent<Holder>().Enabled = false;
        child.SceneObject.SetActive(false);
        var holder = source.AddComponent<Holder>();
        holder.Number = 7;
        holder.Place = Vector3.One;
        holder.Text = new TextAsset("text", []);
        holder.Node = child;
        holder.Things = [child.SceneObject];
        holder.Numbers = [1, 2];
        holder.Data = new() { Node = child };
        holder.Call = () => { };
        holder.Derived = 3;
        return source;
    }

    private sealed class Holder : Behaviour
    {
        public int Number;
        public Transform? Node;
        public List<SceneObject> Things = [];
        public Action? Call;
        public Vector3 Place { get; set; }
        public TextAsset? Text { get; set; }
        public int[] Numbers { get; set; } = [];
        public Data? Data { get; set; }
        [NotCopied]
        public int Derived { get; set; }
    }

    [Serializable]
    private sealed class Data
    {
        public Transform? Node { get; set; }
    }
}
