using Xunit;

namespace Engine.Tests.Effects;

public sealed class TrailPictureTests : PictureTest
{
    private readonly Content mContent = new();

    /// <summary>The point of a spear draws a band through the air, and a line leads from hand to hand.</summary>
    [WindowFact]
    public void A_spear_leaves_a_trail()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(11, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").Open();
        (Camera.Main!.Transform.Position, Camera.Main.Transform.EulerAngles) = (new(2, 1.9f, 8.6f), new(8, 180, 0));
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        (dancer.Transform.Position, dancer.Transform.EulerAngles) = (new(2, 0, 4), new(0, 10, 0));
        var nodes = new List<Transform>();
        dancer.GetInChildren(nodes);
        Transform Node(string name) => nodes.Find(node => node.Name == name)!;

        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.Transform.SetParent(Node("Bip001 Prop1"), keepWorld: false);
        trail.Transform.LocalPosition = new(0, 1.1f, 0);
        (trail.Seconds, trail.StartWidth, trail.MinStep) = (0.35f, 0.3f, 0.02f);
        (trail.StartColor, trail.EndColor) = (new(0.88f, 0.69f, 0.35f), new(0.77f, 0.38f, 0.25f, 0.2f));
        trail.SharedMaterial = new Material(Shader.Find("Engine/Particle"));

        var line = new SceneObject("line").AddComponent<LineRenderer>();
        (line.StartWidth, line.EndWidth, line.EndColor) = (0.08f, 0.02f, new(0.3f, 0.55f, 0.85f));
        line.SharedMaterial = trail.SharedMaterial;
        dancer.GetComponent<AnimationPlayer>()!.PlayClip("attack2");
        Step(38, 1 / 60f);
        line.SetPoints([Node("Bip001 L Hand").Position, new(0.9f, 2.2f, 4), new(0.2f, 2.5f, 4), new(-0.4f, 2.2f, 4)]);
        Step(1, 1 / 60f);
        Pictures.Compare("trail");
    }
}
