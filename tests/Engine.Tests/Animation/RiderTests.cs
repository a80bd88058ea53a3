using Xunit;

namespace Engine.Tests.Animation;

/// <summary>
/// Draws a rider and a pony as a single mesh. The skeleton of the pony is inside the rider's model, so that one player
/// animates both.
/// </summary>
public sealed class RiderTests : PictureTest
{
    private const string PONY_FOLDER = "Prefab/Role/mount/Pony/";
    /// <summary>The root bone of the pony.</summary>
    private const string PONY_ROOT = "Bip002";

    private readonly Content mContent = new();

    [WindowFact]
    public void A_rider_and_a_pony_in_one_mesh_play_a_clip_each()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(11, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").OpenScene();
        Transform camera = Camera.Main!.Transform;
        camera.Position = new(2.2f, 1.8f, 8);
        camera.EulerAngles = new(5, 180, 0);

        SceneObject rider = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        rider.Transform.Position = new(2, 0, 4);
        rider.Transform.EulerAngles = new(0, 50, 0);
        SceneObject pony = mContent.Read<Template>(PONY_FOLDER + "pony.glb").Instantiate();
        pony.Transform.Find(PONY_ROOT)!.SetParent(rider.Transform, keepWorld: false);
        CombineMeshes(rider, pony);
        EngineObject.DestroyNow(pony);

        AnimationPlayer player = rider.GetComponent<AnimationPlayer>()!;
        AddClips(player, PONY_FOLDER + "pony.glb");
        AddClips(player, PONY_FOLDER + "dancer_pony.glb");
        player["ride_run"]!.Layer = 2;
        AnimationState ponyClip = player["mount_run"]!;
        ponyClip.Layer = 1;
        ponyClip.AddMixing(rider.Transform.Find(PONY_ROOT)!);
        player.PlayClip("ride_run");
        player.PlayClip("mount_run");
        Step(6);

        Pictures.Compare("rider");
    }

    private void AddClips(AnimationPlayer player, string file)
    {
        foreach (AnimationClip clip in mContent.Read(file).OfType<AnimationClip>())
            player.AddClip(clip, clip.Name);
    }

    /// <summary>
    /// Replaces the meshes of two models by a single one on the first model, which the bones of both models move.
    /// </summary>
    private static void CombineMeshes(SceneObject first, SceneObject second)
    {
        List<SkinnedMeshRenderer> parts = [], secondParts = [];
        first.GetInChildren(parts);
        second.GetInChildren(secondParts);
        parts.AddRange(secondParts);

        var combined = new Mesh();
        combined.Combine(
            [.. parts.Select(part => new CombineEntry(part.Mesh!, 0, default))], mergeSubmeshes: false, useTransforms: false);
        first.Layer = Layers.IndexOf("Entity");
        var renderer = first.AddComponent<SkinnedMeshRenderer>();
        renderer.Mesh = combined;
        renderer.Bones = [.. parts.SelectMany(part => part.Bones)];
        renderer.SharedMaterials = [.. parts.Select(part => part.SharedMaterial)];
        foreach (SkinnedMeshRenderer part in parts)
            part.SceneObject.SetActive(false);
    }
}
