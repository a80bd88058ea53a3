/*
 * Renders a fixed scene with a trail on a dancer's spear and a line from her hand, and compares it
 * with the stored picture "trail". The animation moves the bone that carries the trail, so the
 * trail's shape follows from the clip and the number of steps. Changing a position, a step or
 * their order changes the picture.
 */
using Xunit;

namespace Engine.Tests.Effects;

public sealed class TrailPictureTests : PictureTest
{
    private readonly Content mContent = new();

    [WindowFact]
    public void The_trail_of_a_spear_and_a_line_look_as_stored()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(11, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").OpenScene();
        Transform camera = Camera.Main!.Transform;
        camera.Position = new(2, 1.9f, 8.6f);
        camera.EulerAngles = new(8, 180, 0);
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        dancer.Transform.Position = new(2, 0, 4);
        dancer.Transform.EulerAngles = new(0, 10, 0);

        // The trail begins at the point of the spear, which is 1.1 metres above the bone that holds it.
        var trail = new SceneObject("trail").AddComponent<TrailRenderer>();
        trail.Transform.SetParent(FindBone(dancer, "Bip001 Prop1"), keepWorld: false);
        trail.Transform.LocalPosition = new(0, 1.1f, 0);
        trail.Seconds = 0.35f;
        trail.StartWidth = 0.3f;
        trail.MinStep = 0.02f;
        trail.StartColor = new(0.88f, 0.69f, 0.35f);
        trail.EndColor = new(0.77f, 0.38f, 0.25f, 0.2f);
        trail.SharedMaterial = new Material(Shader.Find("Engine/Particle"));

        var line = new SceneObject("line").AddComponent<LineRenderer>();
        line.StartWidth = 0.08f;
        line.EndWidth = 0.02f;
        line.EndColor = new(0.3f, 0.55f, 0.85f);
        line.SharedMaterial = trail.SharedMaterial;

        dancer.GetComponent<AnimationPlayer>()!.PlayClip("attack2");
        // 38 frames are about 0.63 seconds, longer than the 0.35 seconds that the trail keeps, so
        // it has its full length here.
        Step(38, 1 / 60f);
        // The line begins at the left hand.
        Vector3 hand = FindBone(dancer, "Bip001 L Hand").Position;
        // The points are set after these frames because the clip moves the hand.
        line.SetPoints([hand, new(0.9f, 2.2f, 4), new(0.2f, 2.5f, 4), new(-0.4f, 2.2f, 4)]);
        Step(1, 1 / 60f);

        Pictures.Compare("trail");
    }

    /// <summary>
    /// The name must exist in the hierarchy, because Find returns null when no node matches.
    /// </summary>
    private static Transform FindBone(SceneObject root, string name)
    {
        var nodes = new List<Transform>();
        root.GetInChildren(nodes);
        return nodes.Find(node => node.Name == name)!;
    }
}
