using Xunit;

namespace Engine.Tests.Animation;

/// <summary>A rider and her pony, drawn as one body: the pony's skeleton hangs below the rider's model.</summary>
public sealed class RiderTests : PictureTest
{
    private const string PONY = "Prefab/Role/mount/Pony/";

    private readonly Content mContent = new();

    [WindowFact]
    public void A_rider_and_her_pony_are_one_body_with_two_clips()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(11, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").Open();
        (Camera.Main!.Transform.Position, Camera.Main.Transform.EulerAngles) = (new(2.2f, 1.8f, 8), new(5, 180, 0));
        SceneObject rider = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        SceneObject pony = mContent.Read<Template>(PONY + "pony.glb").Instantiate();
        (rider.Transform.Position, rider.Transform.EulerAngles) = (new(2, 0, 4), new(0, 50, 0));
        pony.Transform.Find("Bip002")!.SetParent(rider.Transform, keepWorld: false);
        Join(rider, pony);
        EngineObject.DestroyNow(pony);

        AnimationPlayer player = rider.GetComponent<AnimationPlayer>()!;
        foreach (string file in new[] { "pony.glb", "dancer_pony.glb" })
            foreach (AnimationClip clip in mContent.Read(PONY + file).OfType<AnimationClip>())
                player.AddClip(clip, clip.Name);
        AnimationState mount = player["mount_run"]!;
        player["ride_run"]!.Layer = 2;
        mount.Layer = 1;
        mount.AddMixing(rider.Transform.Find("Bip002")!);
        player.PlayClip("ride_run");
        player.PlayClip("mount_run");
        Step(6);
        Pictures.Compare("rider");
    }

    /// <summary>Every part becomes a submesh of one mesh, which the bones of both move.</summary>
    private static void Join(params SceneObject[] things)
    {
        List<SkinnedMeshRenderer> parts = [], found = [];
        foreach (SceneObject thing in things)
        {
            thing.GetInChildren(found);
            parts.AddRange(found);
        }
        var whole = new Mesh();
        whole.Combine([.. parts.Select(part => new CombineEntry(part.Mesh!, 0, default))], mergeSubmeshes: false, useTransforms: false);
        things[0].Layer = Layers.IndexOf("Entity");
        var body = things[0].AddComponent<SkinnedMeshRenderer>();
        (body.Mesh, body.Bones) = (whole, [.. parts.SelectMany(part => part.Bones)]);
        body.SharedMaterials = [.. parts.Select(part => part.SharedMaterial)];
        foreach (SkinnedMeshRenderer part in parts)
            part.SceneObject.SetActive(false);
    }
}
