using Xunit;

namespace Engine.Tests.Animation;

public sealed class ModelTests : WorldTest
{
    private readonly Content mContent = new();

    /// <summary>The right-handed file faces its z axis; so does the dancer, and her left hand is still her left one.</summary>
    [Fact]
    public void A_model_faces_forward_and_keeps_its_left_hand()
    {
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        Transform left = Bone(dancer, "Bip001 L Hand"), right = Bone(dancer, "Bip001 R Hand");
        Assert.True(left.Position.X < -0.1f && right.Position.X > 0.1f);

        var head = (SkinnedMeshRenderer)dancer.Transform.Find("head")!.GetComponent<Renderer>()!;
        Assert.InRange(head.Bounds.Max.Y, 1.4f, 2f);
        // The ponytail hangs behind her.
        Assert.True(Bone(dancer, "Bip001 Ponytail13").Position.Z < Bone(dancer, "Bip001 Head").Position.Z - 0.1f);
    }

    [Fact]
    public void Every_triangle_of_a_model_shows_its_front_clockwise()
    {
        foreach (Mesh mesh in mContent.Read("Prefab/Role/Dancer/dancer.glb").OfType<Mesh>())
        {
            Vector3[] given = mesh.Normals;
            mesh.RecalculateNormals();
            int turned = given.Zip(mesh.Normals).Count(pair => Vector3.Dot(pair.First, pair.Second) < 0);
            Assert.True(turned < given.Length / 10, $"{mesh.Name}: {turned} of {given.Length} normals point inwards");
        }
    }

    /// <summary>Bones and bind poses agree: in rest, every vertex stays where the mesh has it.</summary>
    [Fact]
    public void A_body_at_rest_is_the_mesh_itself()
    {
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        var parts = new List<SkinnedMeshRenderer>();
        dancer.GetInChildren(parts);
        Assert.Equal(["body", "head", "weaponLeft", "weaponRight"], parts.Select(part => part.Name));
        foreach (SkinnedMeshRenderer part in parts)
        {
            Mesh mesh = part.Mesh!;
            Assert.Equal(mesh.BindPoses.Length, part.Bones.Length);
            for (int i = 0; i < part.Bones.Length; i++)
                Assert.True((mesh.BindPoses[i] * part.Bones[i]!.LocalToWorld).Translation.Length() < 1e-3f);
            Assert.All(mesh.BoneWeights, w => Assert.Equal(1, w.Weight0 + w.Weight1 + w.Weight2 + w.Weight3, 4));
        }
    }

    [Fact]
    public void A_part_of_another_file_moves_with_the_bones_of_the_same_names()
    {
        const string TEMPLATE = """
            { "from": "Prefab/Role/Dancer/dancer.glb",
              "children": [ { "name": "head", "components": [ { "type": "SkinnedMeshRenderer", "mesh": "Prefab/Role/@" } ] } ] }
            """;
        string source = TEMPLATE.Replace("@", "Dancer/head_traveller.glb#head");
        SceneObject hooded = mContent.Parse<Template>("hooded.prefab", source).Instantiate();
        var head = hooded.Transform.Find("head")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal(head.Mesh!.BoneNames, head.Bones.Select(bone => bone!.Name));
        Assert.All(head.Bones, bone => Assert.True(bone!.IsChildOf(hooded.Transform)));

        string wrong = TEMPLATE.Replace("@", "mount/Pony/pony.glb#body");
        var error = Assert.Throws<AssetException>(() => mContent.Parse<Template>("x.prefab", wrong));
        Assert.StartsWith("the mesh \"body\" needs bones that aren't here: Bip002, ", error.Problem);
    }

    [Fact]
    public void A_model_brings_its_clips_and_its_display_colours()
    {
        List<EngineObject> assets = mContent.Read("Prefab/Role/Dancer/dancer.glb");
        Assert.IsType<Template>(assets[0]);
        AnimationPlayer player = ((Template)assets[0]).Instantiate().GetComponent<AnimationPlayer>()!;
        Assert.Equal(WrapMode.Loop, player["stand"]!.Wrap);
        Assert.Equal(WrapMode.ClampForever, player["die"]!.Wrap);
        Assert.Equal(WrapMode.Once, player["attack"]!.Wrap);
        Assert.Equal(player.Select(state => state.Clip), assets.OfType<AnimationClip>());

        // The sash is painted in the palette's own gold.
        Color32 gold = new(0xE0, 0xB1, 0x5A);
        Assert.Contains(assets.OfType<Mesh>().First().Colors, c =>
            Math.Abs(c.R - gold.R) <= 2 && Math.Abs(c.G - gold.G) <= 2 && Math.Abs(c.B - gold.B) <= 2);
    }

    [Fact]
    public void A_material_called_like_a_file_is_what_that_file_says()
    {
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        Assert.Same(mContent.Read<Material>("Prefab/Role/Common/player.mat"), dancer.GetInChildren<Renderer>()!.SharedMaterial);
        Assert.DoesNotContain(mContent.Read("Prefab/Role/Dancer/dancer.glb"), asset => asset is Material { Name: "player" });
    }

    [Fact]
    public void Joined_parts_keep_their_bones()
    {
        Mesh[] parts = [.. mContent.Read("Prefab/Role/Dancer/dancer.glb").OfType<Mesh>()];
        var whole = new Mesh();
        whole.Combine(
            [.. parts.Select(part => new CombineEntry(part, 0, Matrix4x4.Identity))],
            mergeSubmeshes: false,
            useTransforms: false);
        Assert.Equal(parts.Length, whole.SubmeshCount);
        Assert.Equal(parts.SelectMany(part => part.BindPoses), whole.BindPoses);
        Assert.Equal(parts[^1].BoneWeights[^1].Bone0 + parts[..^1].Sum(part => part.BindPoses.Length), whole.BoneWeights[^1].Bone0);
    }

    [Theory]
    [InlineData("a.glb")]
    [InlineData("a.wav")]
    [InlineData("a.ogg")]
    public void A_broken_file_is_named(string file) =>
        Assert.StartsWith(file, Assert.Throws<AssetException>(() => mContent.Parse<EngineObject>(file, "nonsense")).Message);

    private static Transform Bone(SceneObject root, string name)
    {
        var all = new List<Transform>();
        root.GetInChildren(all, inactive: true);
        return all.Single(bone => bone.Name == name);
    }
}
