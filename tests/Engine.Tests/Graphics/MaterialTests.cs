using Xunit;

namespace Engine.Tests.Graphics;

public sealed class MaterialTests : WorldTest
{
    private const string PASS = """

        pass
        vertex
        fragment
        """;

    private readonly Shader mShader = Shader.Parse("a", """
        shader "Test/A"
        fallback "Test/B"
        queue 2450
        tag Bloom true
        property float _Power 2.5
        property color _Tint E0B15A
        property texture _MainTex
        keyword DITHER GREY
        """ + PASS);

    private readonly Shader mOther = Shader.Parse("b", "shader \"Test/B\"\ntag UseCameraDepth True" + PASS);

    [Fact]
    public void Values_come_from_the_material_then_from_the_shader()
    {
        var material = new Material(mShader);
        Assert.Equal((2.5f, 2450, 1), (material.GetFloat("_Power"), material.Queue, material.PassCount));
        Assert.Equal(224 / 255f, material.GetColor("_Tint").R);
        material.Set("_Power", 4);
        Assert.Equal(4, material.GetFloat("_Power"));
        Assert.Equal(new Vector4(1, 1, 0, 0), material.GetVector("_MainTex_ST"));
        material.Queue = 3100;
        Assert.Equal(3100, material.Queue);
        material.Queue = -1;
        Assert.Equal(2450, material.Queue);
    }

    [Fact]
    public void An_undeclared_value_is_kept_for_a_shader_that_declares_it()
    {
        var material = new Material(mOther);
        material.Set("_Power", 7);
        Assert.Equal(7, material.GetFloat("_Power"));
        Assert.False(material.Has("_Power"));
        material.Shader = mShader;
        Assert.True(material.Has("_Power"));
        Assert.Equal(7, material.GetFloat("_Power"));
        material.Shader = null;
        Assert.Equal((false, 0, 7f), (material.Has("_Power"), material.PassCount, material.GetFloat("_Power")));
    }

    [Fact]
    public void Copying_takes_values_keywords_and_queue_but_not_the_shader()
    {
        var source = new Material(mShader) { Name = "gold", Queue = 2900 };
        source.Set("_Power", 1);
        source.SetKeyword("DITHER", true);
        var copy = new Material(mOther);
        copy.CopyPropertiesFrom(source);
        source.Set("_Power", 2);
        source.SetKeyword("DITHER", false);
        Assert.Equal((1f, 2900, mOther), (copy.GetFloat("_Power"), copy.Queue, copy.Shader));
        Assert.Equal(["DITHER"], copy.Keywords);
        Assert.Equal(("gold", mShader), (new Material(source).Name, new Material(source).Shader));
    }

    [Fact]
    public void Shaders_are_found_by_name_and_their_tags_through_fallbacks()
    {
        Assert.Equal(mShader, Shader.Find("Test/A"));
        Assert.Equal(("true", "True", null), (mShader.GetTag("Bloom"), mShader.GetTag("UseCameraDepth"), mShader.GetTag("None")));
        EngineObject.DestroyNow(mOther);
        Assert.True(Shader.Find("Test/B") == null);
        Assert.Null(mShader.GetTag("UseCameraDepth"));
    }

    [Fact]
    public void Copying_leaves_nothing_of_what_was_there()
    {
        var flashing = new Material(mShader);
        flashing.Set("_Power", 8);
        flashing.MainTexture = new Texture(1, 1);
        flashing.CopyPropertiesFrom(new Material(mShader));
        Assert.Equal(2.5f, flashing.GetFloat("_Power"));
        Assert.Null(flashing.MainTexture);
    }

    [Fact]
    public void A_renderer_copies_what_it_shows_once_and_leaves_the_copies_to_the_reader()
    {
        var shared = new Material(mShader);
        MeshRenderer renderer = AddRenderer();
        renderer.SharedMaterials = [shared, null];
        Material own = renderer.Materials[0]!;
        Assert.NotSame(shared, own);
        Assert.Same(own, renderer.Material);
        Assert.Equal([own, null], renderer.SharedMaterials);

        EngineObject.DestroyNow(renderer.SceneObject);
        Step();
        Assert.True(own != null);
        Assert.True(shared != null);
    }

    [Fact]
    public void Assigned_materials_outlive_who_destroys_the_renderers_own_ones()
    {
        var worn = new Material(mShader);
        MeshRenderer body = AddRenderer();
        for (int i = 0; i < 3; i++)
        {
            foreach (Material? own in body.Materials)
                EngineObject.Destroy(own);
            body.Materials = [worn];
            Assert.Same(worn, body.SharedMaterial);
        }
        body.SharedMaterials = null;
        Assert.Empty(body.Materials);
    }

    [Fact]
    public void A_copied_object_doesnt_change_with_the_first_one()
    {
        MeshRenderer source = AddRenderer();
        source.SharedMaterial = new Material(mShader);
        source.Material!.Set("_Power", 9);
        var copy = SceneObject.Copy(source.SceneObject).GetComponent<MeshRenderer>()!;
        source.Material.Set("_Power", 1);
        Assert.Equal(9, copy.SharedMaterial!.GetFloat("_Power"));
    }

    [Fact]
    public void A_shader_can_begin_with_another_one_and_say_only_what_differs()
    {
        Shader own = Shader.Parse("c", "shader \"Test/C\"\nfrom \"Test/A\"\nproperty float _Power 4\nproperty float _Size 1");
        var material = new Material(own);
        Assert.Equal((4, 1, 2450, 1), (material.GetFloat("_Power"), material.GetFloat("_Size"), material.Queue, material.PassCount));
        Assert.Equal(("true", "True"), (own.GetTag("Bloom"), own.GetTag("UseCameraDepth")));
        Assert.Equal(2.5f, new Material(mShader).GetFloat("_Power"));
    }

    [Theory]
    [InlineData("shader \"A\"\nfrom \"Test/None\"", "line 2", "there is no shader \"Test/None\"")]
    [InlineData("shader \"A\"\nqueue many\npass", "line 2", "\"many\" isn't a number")]
    [InlineData("shader \"A\"\n\ncolour red", "line 3", "\"colour\" isn't known here")]
    [InlineData("shader \"A\"\npass\n  blend sometimes", "line 3", "isn't one of off, alpha, add, multiply, premultiplied")]
    [InlineData("shader \"A\"\nproperty float", "line 2", "needs a kind and a name")]
    [InlineData("shader \"A\"\npass\nvertex\nvoid main() {}", "", "needs a vertex and a fragment section")]
    [InlineData("queue 2000", "line 1", "doesn't begin with")]
    public void A_shader_that_makes_no_sense_names_the_line(string text, string place, string problem)
    {
        var error = Assert.Throws<AssetException>(() => Shader.Parse("Scene/Bad.shader", text));
        Assert.StartsWith(place == "" ? "Scene/Bad.shader:" : $"Scene/Bad.shader ({place}):", error.Message);
        Assert.Contains(problem, error.Message);
    }

    private static MeshRenderer AddRenderer() => new SceneObject("thing").AddComponent<MeshRenderer>();
}
