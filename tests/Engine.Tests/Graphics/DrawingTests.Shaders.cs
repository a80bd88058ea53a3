using Xunit;

namespace Engine.Tests.Graphics;

/// <content>Tests of shaders, their values and their variants.</content>
public partial class DrawingTests
{
    [WindowFact]
    public void Shaders_receive_values_and_keywords_from_the_material_or_else_the_global_ones()
    {
        Material material = AddSquare(CreateMaterial(mRed)).SharedMaterial!;
        Assert.Equal(mRed, DrawCenter());
        material.Color = mGreen;
        Assert.Equal(mGreen, DrawCenter());

        // The shader adds "_Shared" to the green colour.
        Engine.Graphics.SetGlobal("_Shared", new Vector4(1, 0, 1, 0));
        Assert.Equal(mWhite, DrawCenter());
        material.Set("_Shared", new Vector4(0, 0, 1, 0));
        Assert.Equal(new Color32(0, 255, 255), DrawCenter());

        material.SetKeyword("BLUE", true);
        Assert.Equal(mBlue, DrawCenter());
        material.SetKeyword("BLUE", false);
        Engine.Graphics.SetGlobalKeyword("BLUE", true);
        Assert.Equal(mBlue, DrawCenter());
    }

    /// <summary>
    /// With software rendering, the vertex stage passes on uniform values to the fragment stage (UniformForwarder). This
    /// isn't possible if a name has another meaning in the vertex stage, as in the second shader.
    /// </summary>
    [WindowFact]
    public void The_fragment_stage_reads_uniform_values_even_if_the_vertex_stage_uses_their_names()
    {
        const string COLOR = "texture(_MainTex, vec2(0.5)) * vec4(_Strength, _CameraForward.w, _Place.x - 1.0, 1.0) + _Shared";
        string shader = ChangeShader(SHADER_NAME, COLOR).Replace(
            "uniform vec4 _Shared;", "uniform vec4 _Shared; uniform float _Strength , _Unused; uniform vec2 _Place;");
        string shaderWithSameName = shader.Replace(
            "#include \"engine\"", "#include \"engine\"\n#ifdef VERTEX\nconst int _Strength = 1;\n#endif");

        foreach (string text in (string[])[shader, shaderWithSameName])
        {
            MeshRenderer square = AddSquare(new Material(Shader.Parse("v", text)));
            Material material = square.SharedMaterial!;
            // Red is "_Strength". Green is 1 for an orthographic camera. Blue is the x of "_Place", minus 1.
            material.Set("_Strength", 1);
            material.Set("_Place", new Vector4(1, 0, 0, 0));
            Assert.Equal(mYellow, DrawCenter());
            material.Set("_Place", new Vector4(2, 0, 0, 0));
            Assert.Equal(mWhite, DrawCenter());
            square.Enabled = false;
        }
    }

    [WindowFact]
    public void A_missing_texture_is_white_and_a_missing_shader_is_magenta()
    {
        Texture texture = CreateTexture(mBlue);
        MeshRenderer square = AddSquare(CreateMaterial(mWhite));
        square.SharedMaterial!.MainTexture = texture;
        Assert.Equal(mBlue, DrawCenter());

        EngineObject.DestroyNow(texture);
        Assert.Equal(mWhite, DrawCenter());

        // Without a material, nothing is drawn.
        square.SharedMaterial = null;
        Assert.Equal(mBlack, DrawCenter());

        square.SharedMaterial = new Material((Shader?)null);
        Assert.Equal(mErrorColor, DrawCenter());
    }

    [WindowFact]
    public void A_shader_that_does_not_compile_is_magenta_and_logs_the_line_once()
    {
        AddSquare(new Material(Shader.Parse("Scene/Bad.shader", CreateBrokenShader("Test/Bad"))));

        Assert.Equal(mErrorColor, DrawCenter());
        Assert.Equal(mErrorColor, DrawCenter());

        string error = Assert.Single(Errors);
        Assert.StartsWith($"Scene/Bad.shader (line {FindShaderLine(SHADER_COLOR)})", error);
    }

    [WindowFact]
    public void An_error_in_an_inherited_shader_is_logged_with_the_file_of_that_shader()
    {
        string baseShader = SHADER.Replace(SHADER_NAME, "Test/Base").Replace("ReadVertex().position", "nonsense");
        Shader.Parse("Scene/Base.shader", baseShader);
        AddSquare(new Material(Shader.Parse("Scene/Own.shader", "shader \"Test/Own\"\nfrom \"Test/Base\"")));

        Assert.Equal(mErrorColor, DrawCenter());

        string error = Assert.Single(Errors);
        Assert.StartsWith($"Scene/Base.shader (line {FindShaderLine("ReadVertex")}): shader \"Test/Own\"", error);
    }

    /// <summary>
    /// The first pass draws hidden parts in red, and the second pass draws the object in its own colour. If an object had
    /// several parts and each were finished before the next one, the first pass would treat parts behind others as hidden.
    /// </summary>
    [WindowFact]
    public void Each_pass_of_a_shader_draws_all_solid_objects_before_the_next_pass_begins()
    {
        string hiddenPass = ChangeShader("Test/Hidden", "texture(_MainTex, vec2(0.5)) * vec4(1.0, 0.0, 0.0, 1.0)")
            .Replace("pass\n", "pass\ntest greater\nwrite off\n");
        string normalPass = "\npass\n" + SHADER[SHADER.IndexOf("vertex")..];
        var material = new Material(Shader.Parse("h", hiddenPass + normalPass)) { Color = mGreen, Queue = 2100 };
        AddSquare(material);
        AddSquare(new Material(material), z: 1);
        Assert.Equal(mGreen, DrawCenter());

        // A blue square in front of both hides them.
        AddSquare(CreateMaterial(mBlue), z: -1);
        Assert.Equal(mRed, DrawCenter());
    }

    [WindowFact]
    public void RenderWith_replaces_the_shaders_that_have_the_same_tag()
    {
        // The replacement exchanges red and green.
        Shader replacement = Shader.Parse("r", SHADER.Replace(SHADER_NAME, "Test/Other").Replace("* _Color", "* _Color.grba"));
        MeshRenderer square = AddSquare(CreateMaterial(mRed));
        mCamera.RenderWith(replacement, "Kind");
        Assert.Equal(mGreen, GetCenter());

        // This shader has no tag "Kind".
        square.SharedMaterial!.Shader = Shader.Find("Engine/Unlit");
        mCamera.RenderWith(replacement, "Kind");
        Assert.Equal(mBlack, GetCenter());

        mCamera.RenderWith(replacement);
        Assert.Equal(mGreen, GetCenter());
    }

    [WindowFact]
    public void Shaders_read_the_depth_of_solid_objects()
    {
        const float DISTANCE = 6, MAX_DISTANCE = 10;
        AddSquare(CreateMaterial(mRed), z: mCamera.Transform.Position.Z + DISTANCE);
        // A transparent square in front of it shows the distance as a brightness, which is 1 at MAX_DISTANCE.
        string reader = ChangeShader("Test/Depth", "vec4(vec3(LinearDepth(texture(_CameraDepthTexture, vec2(0.5)).r) / 10.0), 1.0)")
            .Replace("queue 2000", "queue 3000")
            .Replace("uniform vec4 _Shared;", "uniform sampler2D _CameraDepthTexture;");
        AddSquare(new Material(Shader.Parse("d", reader)));
        mCamera.DepthTexture = true;
        mCamera.Near = 1;
        mCamera.Far = 11;

        int expected = (int)(DISTANCE / MAX_DISTANCE * 255);
        Assert.InRange(DrawCenter().R, expected - 1, expected + 1);
    }

    [WindowFact]
    public void Shaders_receive_four_channels_of_coordinates_and_zeros_for_missing_channels()
    {
        string text = ChangeShader("Test/Channels", "vec4(vSeen.xyz + vSeen.w, 1.0)")
            .Replace("#include \"engine\"", "#include \"engine\"\nvarying vec4 vSeen;")
            .Replace("{ gl_Position", "{ vSeen = vec4(aCoord0.x + aCoord0.y, aCoord1.y, aCoord2.x, aCoord3.y); gl_Position");
        MeshRenderer square = AddSquare(new Material(Shader.Parse("c", text)));
        Assert.Equal(mBlack, DrawCenter());

        // The shader ignores the values of 9.
        Vector2[] channels = [new(0.2f, 0.2f), new(9, 0.6f), new(0, 9), new(9, 0.2f)];
        for (int i = 0; i < channels.Length; i++)
            square.Mesh!.SetCoordinates(i, [.. Enumerable.Repeat(channels[i], 4)]);

        // Red is 0.2 + 0.2, green 0.6 and blue 0. The shader adds the 0.2 of the last channel to each.
        Assert.Equal(new Color32(153, 204, 51), DrawCenter());
    }

    [WindowFact]
    public void A_cubemap_returns_the_colour_in_each_direction()
    {
        // The middle of a panorama shows the view along z. The view back is divided between its left and right edge.
        Color32 left = mRed, ahead = mGreen, right = mBlue, above = mWhite, below = new(9, 9, 9), behind = mYellow;
        Color32[] horizon = [behind, left, left, ahead, ahead, right, right, behind];
        var panorama = new Texture(8, 5);
        panorama.SetPixels([.. Enumerable.Repeat(below, 8), .. horizon, .. horizon, .. horizon, .. Enumerable.Repeat(above, 8)]);
        Texture cubemap = new Content().Read<Texture>("flow.cubemap", panorama.EncodePng());
        Shader shader = Shader.Parse("s", ChangeShader("Test/Panorama", "SamplePanorama(_MainTex, _Shared.xyz)"));
        var material = new Material(shader) { MainTexture = cubemap };
        AddSquare(material);

        (Vector3 Direction, Color32 Color)[] views =
        [
            (-Vector3.UnitX, left), (Vector3.UnitZ, ahead), (Vector3.UnitX, right), (Vector3.UnitY, above), (-Vector3.UnitY, below),
            (new(0.001f, 0, -5), behind), (new(-0.001f, 0, -5), behind),
        ];
        foreach ((Vector3 direction, Color32 expected) in views)
        {
            material.Set("_Shared", new Vector4(direction, 0));
            Color32 actual = DrawCenter();
            Assert.True(expected == actual, $"{direction}: {actual}");
        }
    }

    /// <summary>Compiling takes longer than a frame, so no shader may have to compile while the player sees the scene.</summary>
    [WindowFact]
    public void WarmUp_compiles_all_shaders_that_the_scene_needs()
    {
        Engine.Graphics.Fog = true;
        new SceneObject("sun", typeof(Light)).GetComponent<Light>()!.Shadows = true;
        AddSquare(CreateMaterial(mRed)).SharedMaterial!.SetKeyword("BLUE", true);
        AddSquare(new Material(Shader.Find("Engine/Lit")), z: 1).SharedMaterial!.SetKeyword("RIM", true);
        _ = new Material(Shader.Find("Engine/Shadow"));
        // No shadow falls on this square, because it is too far away.
        MeshRenderer distant = AddSquare(new Material(Shader.Find("Engine/Lit")), z: 300);
        distant.LightMapIndex = 0;
        distant.CastShadows = false;
        Engine.Graphics.LightMaps = [new Texture(1, 1)];

        Shader.WarmUp();

        int compiledCount = ShaderProgram.Count;
        DrawCenter();
        // The only new program is the one for the shadow map, which is drawn without fog and lights.
        Assert.Equal(compiledCount + 1, ShaderProgram.Count);
    }

    [WindowFact]
    public void Rehearse_compiles_shaders_even_for_objects_outside_the_view()
    {
        AddSquare(CreateMaterial(mRed)).Transform.Position = new(20, 0, 0);

        mCamera.Rehearse();

        int compiledCount = ShaderProgram.Count;
        Assert.Equal(mBlack, DrawCenter());
        mCamera.Transform.Position = new(20, 0, -5);
        Assert.Equal(mRed, DrawCenter());
        Assert.Equal(compiledCount, ShaderProgram.Count);
    }

    /// <summary>Returns the number of the first line in <see cref="SHADER"/> that contains a text.</summary>
    private static int FindShaderLine(string text) => Array.FindIndex(SHADER.Split('\n'), line => line.Contains(text)) + 1;
}
