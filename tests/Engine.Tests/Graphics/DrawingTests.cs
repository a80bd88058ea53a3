using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// Looks at single pixels of a small picture: a sheet stands in front of a camera, and something is changed. All of it holds
/// with a graphics card and without one, whatever this machine has.
/// </summary>
public abstract class DrawingTests : WorldTest
{
    protected static readonly Color32 mRed = new(255, 0, 0), mGreen = new(0, 255, 0), mBlue = new(0, 0, 255);
    private static readonly Color32 mWhite = new(255, 255, 255), mBlack = new(0, 0, 0), mBroken = new(255, 0, 255);

    private const string PLAIN = """
        shader "Test/Plain"
        queue 2000
        tag Kind solid
        property color _Color FFFFFF
        property texture _MainTex white
        keyword BLUE
        pass
        shared
        #include "engine"
        vertex
        void main() { gl_Position = ToClip(ReadVertex().position); }
        fragment
        uniform vec4 _Shared;
        out vec4 oColor;
        void main()
        {
            oColor = texture(_MainTex, vec2(0.5)) * _Color + _Shared;
        #ifdef BLUE
            oColor = vec4(0.0, 0.0, 1.0, 1.0);
        #endif
        }
        """;

    protected readonly Camera mCamera;
    protected readonly RenderTexture mPicture = new(32, 32);

    protected DrawingTests()
    {
        mCamera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        (mCamera.Target, mCamera.Orthographic, mCamera.OrthographicSize) = (mPicture, true, 1);
        mCamera.Transform.Position = new(0, 0, -5);
    }

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64, HasGraphicsCard = HasCard };

    protected abstract bool HasCard { get; }

    [WindowFact]
    public void Materials_globals_and_keywords_reach_the_shader()
    {
        Material material = AddSheet(Plain(mRed)).SharedMaterial!;
        Assert.Equal(mRed, Draw());
        material.Color = mGreen;
        Assert.Equal(mGreen, Draw());
        Engine.Graphics.SetGlobal("_Shared", new Vector4(1, 0, 1, 0));
        Assert.Equal(mWhite, Draw());
        material.Set("_Shared", new Vector4(0, 0, 1, 0));
        Assert.Equal(new Color32(0, 255, 255), Draw());
        material.SetKeyword("BLUE", true);
        Assert.Equal(mBlue, Draw());
        material.SetKeyword("BLUE", false);
        Engine.Graphics.SetGlobalKeyword("BLUE", true);
        Assert.Equal(mBlue, Draw());
    }

    /// <summary>Where a processor draws, the first stage hands values on to the second one.</summary>
    [WindowFact]
    public void The_second_stage_reads_values_whatever_the_first_one_calls_by_their_names()
    {
        string reader = PLAIN.Replace("* _Color + _Shared", "* vec4(_Strength, _CameraForward.w, _Place.x - 1.0, 1.0) + _Shared")
            .Replace("uniform vec4 _Shared;", "uniform vec4 _Shared; uniform float _Strength , _Unused; uniform vec2 _Place;");
        string another = reader.Replace("#include \"engine\"", "#include \"engine\"\n#ifdef VERTEX\nconst int _Strength = 1;\n#endif");
        foreach (string text in (string[])[reader, another])
        {
            MeshRenderer sheet = AddSheet(new Material(Shader.Parse("v", text)));
            Material material = sheet.SharedMaterial!;
            material.Set("_Strength", 1);
            material.Set("_Place", new Vector4(1, 0, 0, 0));
            Assert.Equal(new Color32(255, 255, 0), Draw());
            material.Set("_Place", new Vector4(2, 0, 0, 0));
            Assert.Equal(mWhite, Draw());
            sheet.Enabled = false;
        }
    }

    [WindowFact]
    public void What_is_missing_draws_something_harmless()
    {
        var texture = new Texture(2, 2);
        texture.SetPixels([mBlue, mBlue, mBlue, mBlue]);
        MeshRenderer sheet = AddSheet(Plain(mWhite));
        sheet.SharedMaterial!.MainTexture = texture;
        Assert.Equal(mBlue, Draw());
        EngineObject.DestroyNow(texture);
        Assert.Equal(mWhite, Draw());
        sheet.SharedMaterial = null;
        Assert.Equal(mBlack, Draw());
        sheet.SharedMaterial = new Material((Shader?)null);
        Assert.Equal(mBroken, Draw());
    }

    [WindowFact]
    public void A_shader_that_does_not_compile_says_where_and_shows()
    {
        string broken = PLAIN.Replace("Test/Plain", "Test/Bad").Replace("oColor = texture", "oColor = nonsense");
        var shader = Shader.Parse("Scene/Bad.shader", broken);
        AddSheet(new Material(shader));
        Assert.Equal(mBroken, Draw());
        Assert.Equal(mBroken, Draw());
        string error = Assert.Single(Errors);
        int line = Array.FindIndex(PLAIN.Split('\n'), l => l.Contains("oColor = texture")) + 1;
        Assert.StartsWith($"Scene/Bad.shader (line {line})", error);
    }

    [WindowFact]
    public void A_fault_in_what_a_shader_began_with_is_told_where_it_stands()
    {
        Shader.Parse("Scene/Base.shader", PLAIN.Replace("Test/Plain", "Test/Base").Replace("ReadVertex().position", "nonsense"));
        AddSheet(new Material(Shader.Parse("Scene/Own.shader", "shader \"Test/Own\"\nfrom \"Test/Base\"")));
        Assert.Equal(mBroken, Draw());
        int line = Array.FindIndex(PLAIN.Split('\n'), l => l.Contains("ReadVertex")) + 1;
        Assert.StartsWith($"Scene/Base.shader (line {line}): shader \"Test/Own\"", Assert.Single(Errors));
    }

    /// <summary>A pass that shows what is hidden must not find other parts of the same body before it.</summary>
    [WindowFact]
    public void Each_pass_of_a_shader_draws_all_solid_things_before_the_next_one()
    {
        string hidden = PLAIN.Replace("Test/Plain", "Test/Hidden")
            .Replace("pass\n", "pass\ntest greater\nwrite off\n").Replace("* _Color + _Shared", "* vec4(1.0, 0.0, 0.0, 1.0)");
        var shader = Shader.Parse("h", hidden + "\npass\n" + PLAIN[PLAIN.IndexOf("vertex")..]);
        var material = new Material(shader) { Color = mGreen, Queue = 2100 };
        AddSheet(material);
        AddSheet(new Material(material), 1);
        Assert.Equal(mGreen, Draw());
        AddSheet(Plain(mBlue), -1);
        Assert.Equal(mRed, Draw());
    }

    [WindowFact]
    public void Fronts_run_clockwise_on_mirrored_objects_and_in_mirrored_views_too()
    {
        MeshRenderer sheet = AddSheet(Plain(mRed));
        Assert.Equal(mRed, Draw());
        sheet.Transform.LocalScale = new(-1, 1, 1);
        Assert.Equal(mRed, Draw());
        sheet.Transform.EulerAngles = new(0, 180, 0);
        Assert.Equal(mBlack, Draw());
        Engine.Graphics.InvertCulling = true;
        Assert.Equal(mRed, Draw());
    }

    [WindowFact]
    public void Solid_things_hide_by_depth_and_clear_ones_lie_over_them_from_far_to_near()
    {
        AddSheet(Plain(mRed), z: 1);
        AddSheet(Plain(mGreen), z: 2);
        Assert.Equal(mRed, Draw());

        var veil = new Material(Shader.Find("Engine/Unlit")) { Color = mBlue, Queue = 3000 };
        var nearVeil = new Material(veil) { Color = mWhite };
        AddSheet(nearVeil, z: -2);
        MeshRenderer far = AddSheet(veil, z: -1);
        Assert.Equal(mWhite, Draw());
        far.Order = 1;
        far.Transform.Position = new(0, 0, -3);
        Assert.Equal(mBlue, Draw());
    }

    [WindowFact]
    public void Bones_move_what_hangs_on_them()
    {
        var renderer = new SceneObject("skin", typeof(SkinnedMeshRenderer)).GetComponent<SkinnedMeshRenderer>()!;
        Mesh mesh = Sheet();
        mesh.BindPoses = [Matrix4x4.Identity, Matrix4x4.CreateTranslation(0, -1, 0)];
        mesh.BoneWeights = [.. Enumerable.Repeat(new BoneWeight(1, 0, 0, 0, 1, 0, 0, 0), 4)];
        Transform bone = new SceneObject("bone").Transform;
        bone.Position = new(0, 1, 0);
        (renderer.Mesh, renderer.Bones, renderer.SharedMaterial) = (mesh, [null, bone], Plain(mRed));
        Assert.Equal(mRed, Draw());
        Assert.Equal(new Bounds(default, new(0.5f, 0.5f, 0)), renderer.Bounds);

        bone.Position = new(0.9f, 1, 0);
        Assert.Equal(mBlack, Draw());
        Assert.Equal(new Vector3(0.9f, 0, 0), renderer.Bounds.Center);
    }

    /// <summary>Where a processor draws: triangles of a few pixels hardly show that.</summary>
    [WindowFact]
    public void Bodies_are_lit_at_the_corners_of_their_triangles_from_afar()
    {
        Mesh ball = Shapes.Make("ball", Shapes.Turned(16, Color.White, (0, -0.5f), (0.35f, -0.35f), (0.5f, 0), (0.35f, 0.35f), (0, 0.5f)));
        ball.BindPoses = [Matrix4x4.Identity];
        ball.BoneWeights = [.. Enumerable.Repeat(new BoneWeight(0, 0, 0, 0, 1, 0, 0, 0), ball.VertexCount)];
        ball.LevelsTask = MeshLevels.ComputeAsync(ball);
        Patience.Until(() => ball.Levels is not null, "fewer triangles");
        var body = new SceneObject("body", typeof(SkinnedMeshRenderer)).GetComponent<SkinnedMeshRenderer>()!;
        string fine = PLAIN.Replace("Test/Plain", "Test/Fine").Replace("BLUE", "FINE");
        (body.Mesh, body.Bones, body.SharedMaterial) = (ball, [null], new Material(Shader.Parse("f", fine)) { Color = mRed });
        mCamera.Rehearse();
        int compiled = ShaderProgram.Count;
        Assert.Equal(Gpu.IsSoftware ? mBlue : mRed, Draw());
        mCamera.OrthographicSize = 0.01f;
        Assert.Equal((mRed, compiled), (Draw(), ShaderProgram.Count));
    }

    [WindowFact]
    public void Lights_shine_on_the_layers_of_their_mask()
    {
        Engine.Graphics.Ambient = Color.Black;
        MeshRenderer sheet = AddSheet(new Material(Shader.Find("Engine/Lit")));
        sheet.SceneObject.Layer = 3;
        Assert.Equal(mBlack, Draw());
        var light = new SceneObject("light", typeof(Light)).GetComponent<Light>()!;
        light.Color = new(0.5f, 0, 0);
        light.CullingMask = 1 << 3;
        Assert.Equal(new Color32(128, 0, 0), Draw());
        light.CullingMask = 1 << 2;
        Assert.Equal(mBlack, Draw());

        (light.CullingMask, light.Kind, light.Range) = (-1, LightKind.Point, 4);
        light.Transform.Position = new(0, 0, -1);
        Assert.InRange(Draw().R, 60, 127);
        light.Range = 0.5f;
        Assert.Equal(mBlack, Draw());
    }

    [WindowFact]
    public void Shadows_follow_what_throws_them()
    {
        Engine.Graphics.Ambient = Color.Black;
        MeshRenderer ground = AddSheet(new Material(Shader.Find("Engine/Lit")));
        var sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        (sun.Color, sun.Shadows) = (new(0.5f, 0, 0), true);
        var lit = new Color32(128, 0, 0);
        Assert.Equal(lit, Draw());
        MeshRenderer blind = AddSheet(Plain(mRed), z: -20);
        (Action Change, Color32 Seen)[] changes =
        [
            (() => { }, mBlack),
            (() => blind.Transform.Position = new(2, 0, -20), lit),
            (() => blind.Transform.Position = new(0, 0, -20), mBlack),
            (() => blind.CastShadows = false, lit),
            (() => blind.CastShadows = true, mBlack),
            (() => Fade(0.5f, -21), lit),
            (() => Fade(1, -20), mBlack),
            (() => ground.ReceiveShadows = false, lit),
            (() => ground.ReceiveShadows = true, mBlack),
            (() => EngineObject.Destroy(blind.SceneObject), lit),
        ];
        for (int i = 0; i < changes.Length; i++)
        {
            changes[i].Change();
            Assert.True(changes[i].Seen == Draw(), $"change {i}");
        }

        void Fade(float left, float z)
        {
            blind.SharedMaterial!.Set("_Transparency", left);
            blind.Transform.Position = new(0, 0, z);
        }
    }

    [WindowFact]
    public void Shadows_fall_on_a_large_thing_as_on_many_small_ones()
    {
        const int SIDE = 4;
        Engine.Graphics.Ambient = Color.Black;
        (mCamera.OrthographicSize, mCamera.Transform.EulerAngles) = (SIDE / 2f, new(10, 0, 0));
        var material = new Material(Shader.Find("Engine/Lit"));
        Mesh tile = Sheet();
        (Vector3, Vector3, Vector3, Color)[] tiles = [.. Enumerable.Range(0, SIDE * SIDE).SelectMany(i =>
        {
            Vector3 at = At(i);
            Vector3[] p = [.. tile.Positions.Select(p => p + at)];
            return new[] { (p[0], p[1], p[2], Color.White), (p[0], p[2], p[3], Color.White) };
        })];
        SceneObject large = Shapes.Place("large", Shapes.Make("large", tiles), material);
        SceneObject[] small = [.. Enumerable.Range(0, SIDE * SIDE).Select(i => Shapes.Place("small", tile, material, At(i)))];
        SceneObject blind = Shapes.Place("blind", Sheet(), material, scale: 0.4f);
        new SceneObject("sun", typeof(Light)).GetComponent<Light>()!.Shadows = true;
        Transform sun = Light.Active[0].Transform;
        for (int i = 0; i < 12; i++)
        {
            blind.Transform.Position = new(MathF.Sin(i * 1.7f), MathF.Cos(i * 2.3f), -0.2f * i - 0.3f);
            sun.EulerAngles = new(i * 5 - 30, 20 - i * 4, 0);
            Assert.Equal(See(isLarge: false), See(isLarge: true));
        }

        static Vector3 At(int i) => new(i % SIDE - (SIDE - 1) / 2f, i / SIDE - (SIDE - 1) / 2f, 0);

        Color32[] See(bool isLarge)
        {
            large.SetActive(isLarge);
            foreach (SceneObject one in small)
                one.SetActive(!isLarge);
            mCamera.Render();
            return mPicture.ReadPixels();
        }
    }

    [WindowFact]
    public void A_large_thing_has_only_the_keywords_that_count_where_the_sun_never_gets()
    {
        const int SIDE = 20;
        const string LAMP = "LAMP";
        string text = PLAIN.Replace("keyword BLUE", "keyword SUNLESS LAMP\ntag SunInAlpha true").Replace("#ifdef BLUE", """
                oColor = vec4(0.0, 0.0, 0.0, 1.0);
            #ifdef SUNLESS
                oColor.r = 1.0;
            #endif
            #ifdef LAMP
                oColor.g = 1.0;
            #endif
            #if 0
            """);
        // Its left half lies in the dark, and the lamp hangs in the upper corner there.
        (Vector3, Vector3, Vector3, Color)[] tiles = [.. Enumerable.Range(0, SIDE * SIDE).SelectMany(i =>
        {
            Vector3 Corner(int x, int y) => new((i % SIDE + x) * 2f / SIDE - 1, (i / SIDE + y) * 2f / SIDE - 1, 0);
            Color color = Color.White with { A = i % SIDE < SIDE / 2 ? 0 : 1 };
            return new[] { (Corner(0, 0), Corner(0, 1), Corner(1, 1), color), (Corner(0, 0), Corner(1, 1), Corner(1, 0), color) };
        })];
        Shapes.Place("wall", Shapes.Make("wall", tiles), new Material(Shader.Parse("t", text)));
        var (dark, near, sunny) = (mRed, new Color32(255, 255, 0), mGreen);
        Engine.Graphics.SetGlobalKeyword(LAMP, new Bounds(new(-0.9f, 0.9f, 0), new(0.1f)));
        mCamera.Rehearse();
        int compiled = ShaderProgram.Count;
        Assert.Equal([near, dark, sunny], See());
        Assert.Equal(compiled, ShaderProgram.Count);
        Engine.Graphics.SetGlobalKeyword(LAMP, true);
        Assert.Equal([near, near, sunny], See());
        Engine.Graphics.SetGlobalKeyword(LAMP, false);
        Assert.Equal([dark, dark, mBlack], See());

        Color32[] See()
        {
            mCamera.Render();
            Color32[] pixels = mPicture.ReadPixels();
            return [pixels[30 * 32 + 1], pixels[5 * 32 + 5], pixels[16 * 32 + 25]];
        }
    }

    [WindowFact]
    public void Facets_look_as_if_each_pixel_had_found_its_light()
    {
        Mesh ball = Shapes.Make("ball", Shapes.Turned(7, new(0.8f, 0.5f, 0.3f), (0, -0.9f), (0.8f, -0.3f), (0.7f, 0.4f), (0, 0.9f)));
        var material = new Material(Shader.Find("Engine/Lit"));
        material.Set("_Cutoff", 0f);
        Shapes.Place("ball", ball, material);
        Shapes.Place("blind", Sheet(), material, new(0.4f, 0, -3), scale: 0.5f);
        (Engine.Graphics.Fog, Engine.Graphics.FogStart, Engine.Graphics.FogEnd) = (true, 0, 30);
        var sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        sun.Shadows = true;
        foreach (Vector3 turn in (Vector3[])[default, new(30, 50, 0), new(70, -40, 0)])
        {
            sun.Transform.EulerAngles = turn;
            Compare();
        }
        Shapes.Smooth(ball);
        Compare();

        void Compare()
        {
            material.SetKeyword("CUTOUT", false);
            mCamera.Render();
            Color32[] seen = mPicture.ReadPixels();
            // What may have holes is always lit pixel by pixel.
            material.SetKeyword("CUTOUT", true);
            mCamera.Render();
            foreach ((Color32 a, Color32 b) in mPicture.ReadPixels().Zip(seen))
                Assert.InRange(Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B))), 0, 3);
        }
    }

    [WindowFact]
    public void Shadows_of_a_still_scene_are_drawn_once_for_each_camera()
    {
        AddSheet(new Material(Shader.Find("Engine/Lit")));
        MeshRenderer near = AddSheet(Plain(mRed), z: -3);
        MeshRenderer far = AddSheet(Plain(mRed), z: 30);
        far.Transform.Position += new Vector3(20, 0, 0);
        new SceneObject("sun").AddComponent<Light>().Shadows = true;
        Camera other = new SceneObject("other").AddComponent<Camera>();
        other.Transform.Position = new(0, 0, -8);
        Camera blind = new SceneObject("blind").AddComponent<Camera>();
        blind.CullingMask = 0;

        Step();
        int first = Gpu.DrawCalls;
        Step();
        int still = Gpu.DrawCalls;
        Step();
        Assert.Equal(still, Gpu.DrawCalls);
        Assert.True(first > still);
        Assert.Equal((true, true, false), (mCamera.ShadowMap is not null, other.ShadowMap is not null, blind.ShadowMap is not null));

        near.Transform.Position += new Vector3(0, 0.1f, 0);
        Step();
        Assert.True(Gpu.DrawCalls > still);
    }

    [WindowFact]
    public void A_replacement_takes_the_place_of_shaders_with_the_same_tag()
    {
        MeshRenderer sheet = AddSheet(Plain(mRed));
        Shader replacement = Shader.Parse("r", PLAIN.Replace("Test/Plain", "Test/Other").Replace("* _Color", "* _Color.grba"));
        mCamera.RenderWith(replacement, "Kind");
        Assert.Equal(mGreen, Center());
        sheet.SharedMaterial!.Shader = Shader.Find("Engine/Unlit");
        mCamera.RenderWith(replacement, "Kind");
        Assert.Equal(mBlack, Center());
        mCamera.RenderWith(replacement);
        Assert.Equal(mGreen, Center());
    }

    [WindowFact]
    public void What_hooks_draw_after_a_camera_lies_over_its_picture()
    {
        mCamera.Target = null;
        AddSheet(Plain(mRed));
        AddSheet(Plain(mRed), z: 1);
        mCamera.SceneObject.AddComponent<DrawsOver>().Picture = Filled(mGreen);
        foreach (int samples in (int[])[0, 4])
        {
            Engine.Graphics.Samples = samples;
            Step();
            Assert.Equal(mGreen, Screen.ReadPixels()[32 * 64 + 32]);
        }
    }

    /// <summary>A camera draws into a texture of its hook's, which brings it to the window afterwards.</summary>
    [WindowFact]
    public void A_hook_lends_the_camera_a_target_for_one_picture()
    {
        mCamera.Target = null;
        AddSheet(Plain(mRed));
        mCamera.SceneObject.AddComponent<LendsTarget>().Picture = mPicture;
        Step(2);
        Assert.Equal((mRed, mRed), (Center(), Screen.ReadPixels()[32 * 64 + 32]));
        Assert.Null(mCamera.Target);
    }

    [WindowFact]
    public void An_image_effect_without_a_working_shader_copies()
    {
        string broken = PLAIN.Replace("Test/Plain", "Test/BadEffect").Replace("oColor = texture", "oColor = nonsense");
        foreach (Material effect in (Material[])[new((Shader?)null), new(Shader.Parse("Scene/Bad.shader", broken))])
        {
            Engine.Graphics.Blit(Filled(mGreen), mPicture, effect);
            Assert.Equal(mGreen, Center());
        }
        Assert.Single(Errors);
    }

    [WindowFact]
    public void An_image_effect_that_throws_leaves_the_picture()
    {
        AddSheet(Plain(mRed));
        mCamera.SceneObject.AddComponent<FailingEffect>();
        Assert.Equal(mRed, Draw());
        Assert.NotEmpty(Errors);
    }

    [WindowFact]
    public void What_an_image_effect_blurs_is_drawn_with_fewer_pixels()
    {
        AddSheet(Plain(mRed));
        AddSheet(Plain(mGreen), z: 1);
        Copy effect = mCamera.SceneObject.AddComponent<Copy>();
        mCamera.ResolutionDivisor = 4;
        Assert.Equal(mRed, Draw());
        Assert.Equal(mPicture.Width / 4, effect.SeenWidth);
        mCamera.ResolutionDivisor = 1;
        Draw();
        Assert.Equal(mPicture.Width, effect.SeenWidth);
    }

    /// <summary>The view is mirrored in the ground, and a tilted near plane cuts off what lies below it.</summary>
    [WindowFact]
    public void A_mirror_shows_what_stands_above_it_and_nothing_below()
    {
        new SceneObject("sun").AddComponent<Light>().Shadows = true;
        // The ground lies at -0.4. Where one looks for the mirror image of the upper sheet, a lower one is in the way.
        MeshRenderer above = AddSheet(Plain(mGreen), z: 1);
        above.Transform.Position += new Vector3(0, 0.6f, 0);
        AddSheet(Plain(mRed)).Transform.Position += new Vector3(0, -1.4f, 0);
        (mCamera.Orthographic, mCamera.FieldOfView) = (false, 60);

        Matrix4x4 view = mCamera.View, projection = mCamera.Projection;
        mCamera.View = Matrix4x4.CreateReflection(new Plane(Vector3.UnitY, 0.4f)) * view;
        Vector3 point = Vector3.Transform(new(0, -0.4f, 0), mCamera.View);
        Vector3 normal = Vector3.Normalize(Vector3.TransformNormal(Vector3.UnitY, mCamera.View));
        var plane = new Vector4(normal, -Vector3.Dot(point, normal));
        Matrix4x4.Invert(projection, out Matrix4x4 back);
        Vector4 corner = Vector4.Transform(new Vector4(Math.Sign(plane.X), Math.Sign(plane.Y), 1, 1), back);
        Vector4 cut = plane * (2 / Vector4.Dot(plane, corner));
        (projection.M13, projection.M23) = (cut.X - projection.M14, cut.Y - projection.M24);
        (projection.M33, projection.M43) = (cut.Z - projection.M34, cut.W - projection.M44);
        mCamera.Projection = projection;

        Engine.Graphics.InvertCulling = true;
        Draw();
        Color32[] seen = mPicture.ReadPixels();
        Assert.Contains(mGreen, seen);
        Assert.DoesNotContain(mRed, seen);
    }

    [WindowFact]
    public void Shaders_read_the_depth_of_what_is_solid()
    {
        AddSheet(Plain(mRed), z: 1);
        Shader reader = Shader.Parse("d", PLAIN.Replace("Test/Plain", "Test/Depth").Replace("queue 2000", "queue 3000")
            .Replace("uniform vec4 _Shared;", "uniform sampler2D _CameraDepthTexture;")
            .Replace(
                "texture(_MainTex, vec2(0.5)) * _Color + _Shared",
                "vec4(vec3(LinearDepth(texture(_CameraDepthTexture, vec2(0.5)).r) / 10.0), 1.0)"));
        AddSheet(new Material(reader));
        (mCamera.DepthTexture, mCamera.Near, mCamera.Far) = (true, 1, 11);
        Assert.InRange(Draw().R, 152, 154);
    }

    [WindowFact]
    public void Light_maps_replace_the_far_lights()
    {
        Engine.Graphics.Ambient = Color.Black;
        _ = new SceneObject("sun", typeof(Light));
        var map = new Texture(2, 1) { Filter = TextureFilter.Point };
        map.SetPixels([mBlack, new(0, 64, 0)]);
        Engine.Graphics.LightMaps = [null, map];
        MeshRenderer sheet = AddSheet(new Material(Shader.Find("Engine/Lit")));
        sheet.LightMapIndex = 1;
        sheet.LightMapOffset = new(0.1f, 1, 0.7f, 0);
        Assert.Equal(new Color32(0, 128, 0), Draw());
    }

    /// <summary>What no picture can be drawn with isn't taken, or means none.</summary>
    [WindowFact]
    public void Settings_that_make_no_sense_keep_no_picture_from_being_drawn()
    {
        foreach (float fineness in (ReadOnlySpan<float>)[float.NaN, 0, 1e30f])
            Assert.Throws<ArgumentOutOfRangeException>(() => Engine.Graphics.Fineness = fineness);
        Engine.Graphics.LightMaps = null!;
        Engine.Graphics.Ambient = Color.White;
        AddSheet(new Material(Shader.Find("Engine/Lit")));
        Assert.NotEqual(mBlack, Draw());
    }

    [WindowFact]
    public void A_renderer_that_throws_hides_nothing_else()
    {
        var boneless = new SceneObject("boneless").AddComponent<SkinnedMeshRenderer>();
        (boneless.Mesh, boneless.SharedMaterial, boneless.Bones) = (Sheet(), Plain(mRed), null!);
        boneless.Mesh.BindPoses = [Matrix4x4.Identity];
        MeshRenderer torn = AddSheet(Plain(mRed), z: -1);
        torn.Mesh!.Bounds = new(default, Vector3.One);
        torn.Mesh.Positions = null!;
        torn.Mesh.Bounds = new(default, Vector3.One);
        AddSheet(Plain(mGreen));
        for (int i = 0; i < 40; i++)
        {
            Step();
            Assert.Equal(mGreen, Center());
        }
        Assert.Equal((false, false), (boneless.Enabled, torn.Enabled));
        // Of each the first failure, and that it is switched off.
        Assert.Equal(4, Errors.Count);
    }

    [WindowFact]
    public void A_games_own_renderer_joins_many_things_into_one_call()
    {
        var names = new SceneObject("names").AddComponent<NamePlates>();
        names.SharedMaterial = Plain(mRed);
        Step();
        Assert.Equal((mRed, 1), (Center(), Gpu.DrawCalls));
        Assert.True(names.IsVisible);
    }

    [WindowFact]
    public void Four_pairs_of_coordinates_reach_the_shader_and_missing_ones_are_nothing()
    {
        Shader shader = Shader.Parse("c", PLAIN.Replace("Test/Plain", "Test/Channels")
            .Replace("#include \"engine\"", "#include \"engine\"\nvarying vec4 vSeen;")
            .Replace("{ gl_Position", "{ vSeen = vec4(aCoord0.x + aCoord0.y, aCoord1.y, aCoord2.x, aCoord3.y); gl_Position")
            .Replace("oColor = texture(_MainTex, vec2(0.5)) * _Color + _Shared", "oColor = vec4(vSeen.xyz + vSeen.w, 1.0)"));
        MeshRenderer sheet = AddSheet(new Material(shader));
        Assert.Equal(mBlack, Draw());
        Vector2[][] channels = [[new(0.2f, 0.2f)], [new(9, 0.6f)], [new(0, 9)], [new(9, 0.2f)]];
        for (int i = 0; i < channels.Length; i++)
            sheet.Mesh!.SetCoordinates(i, [.. Enumerable.Repeat(channels[i][0], 4)]);
        Assert.Equal(new Color32(153, 204, 51), Draw());
    }

    [WindowFact]
    public void Surroundings_are_seen_in_their_directions()
    {
        // Along -x, z and x; behind lies half on either edge; above and below are rows of their own.
        var picture = new Texture(8, 5);
        Color32 left = mRed, ahead = mGreen, right = mBlue, above = mWhite, below = new(9, 9, 9), behind = new(255, 255, 0);
        Color32[] middle = [behind, left, left, ahead, ahead, right, right, behind];
        picture.SetPixels([.. Enumerable.Repeat(below, 8), .. middle, .. middle, .. middle, .. Enumerable.Repeat(above, 8)]);
        Texture surroundings = new Content().Read<Texture>("flow.cubemap", picture.EncodePng());
        Material material = new(Shader.Parse("s", PLAIN.Replace("Test/Plain", "Test/Around")
            .Replace("texture(_MainTex, vec2(0.5)) * _Color + _Shared", "Around(_MainTex, _Shared.xyz)")))
        {
            MainTexture = surroundings,
        };
        AddSheet(material);
        (Vector3 Direction, Color32 Seen)[] views =
        [
            (-Vector3.UnitX, left), (Vector3.UnitZ, ahead), (Vector3.UnitX, right), (Vector3.UnitY, above), (-Vector3.UnitY, below),
            (new(0.001f, 0, -5), behind), (new(-0.001f, 0, -5), behind),
        ];
        foreach ((Vector3 direction, Color32 seen) in views)
        {
            material.Set("_Shared", new Vector4(direction, 0));
            Assert.True(seen == Draw(), $"{direction}: {Draw()}");
        }
    }

    [WindowFact]
    public void Alike_objects_are_drawn_in_one_call()
    {
        Material material = Plain(mRed);
        Mesh mesh = Sheet();
        for (int i = 0; i < 200; i++)
            AddSheet(material, z: i * 0.01f).Mesh = mesh;
        Step();
        Assert.Equal(1, Gpu.DrawCalls);
    }

    [WindowFact]
    public void Effects_of_one_material_are_drawn_in_one_call_where_nothing_stands_between()
    {
        Material red = See(mRed), green = See(mGreen);
        for (int i = 0; i < 300; i++)
            AddLine(i < 200 ? red : green, 3 - i * 0.01f);
        Step();
        // The nearest hides the others.
        Assert.Equal((mGreen, 2), (Center(), Gpu.DrawCalls));
        AddLine(red, 0.5f);
        Step();
        Assert.Equal((mGreen, 4), (Center(), Gpu.DrawCalls));

        static Material See(Color32 color) => new(Plain(color)) { Queue = 3000 };

        static void AddLine(Material material, float z)
        {
            var line = new SceneObject("line").AddComponent<LineRenderer>();
            line.SharedMaterial = material;
            line.SetPoints([new(-1, 0, z), new(1, 0, z)]);
        }
    }

    [WindowFact]
    public void A_steady_frame_with_a_window_allocates_nothing()
    {
        mCamera.Clear = ClearMode.Sky;
        mCamera.SceneObject.AddComponent<Copy>();
        new SceneObject("second", typeof(Camera)).GetComponent<Camera>()!.DepthTexture = true;
        for (int i = 0; i < 50; i++)
            AddSheet(Plain(mRed), z: i * 0.01f);
        Allocations.AssertNone(() => Host.Step());
    }

    /// <summary>Reflections and previews are drawn from frame hooks, before the cameras' turn comes.</summary>
    [WindowFact]
    public void Cameras_draw_at_any_time_of_the_frame()
    {
        AddSheet(Plain(mRed));
        mCamera.Enabled = false;
        var early = mCamera.SceneObject.AddComponent<DrawsEarly>();
        for (int i = 0; i < 3; i++)
        {
            Step();
            Assert.Equal(mRed, early.Seen);
            early.Seen = default;
            Screen.ReadPixels();
            Assert.Equal(mRed, Draw());
        }
    }

    [WindowFact]
    public void One_picture_can_be_drawn_by_the_depth_of_another()
    {
        MeshRenderer wall = AddSheet(Plain(mRed), z: 1);
        Draw();
        var other = new RenderTexture(32, 32, 0);
        Engine.Graphics.SetTarget(other);
        Engine.Graphics.Clear(false, true, Color.Black);
        (mCamera.Target, mCamera.TargetDepth, mCamera.Clear) = (other, mPicture, ClearMode.Nothing);
        wall.SharedMaterial = Plain(mGreen);
        wall.Transform.Position += new Vector3(0, 0, 2);
        mCamera.Render();
        Assert.Equal(mBlack, other.ReadPixels()[16 * 32 + 16]);
        wall.Transform.Position -= new Vector3(0, 0, 2);
        mCamera.Render();
        Assert.Equal(mGreen, other.ReadPixels()[16 * 32 + 16]);
    }

    [WindowFact]
    public void Nothing_is_left_to_compile_after_a_warm_up()
    {
        Engine.Graphics.Fog = true;
        new SceneObject("sun", typeof(Light)).GetComponent<Light>()!.Shadows = true;
        AddSheet(Plain(mRed)).SharedMaterial!.SetKeyword("BLUE", true);
        AddSheet(new Material(Shader.Find("Engine/Lit")), z: 1).SharedMaterial!.SetKeyword("RIM", true);
        _ = new Material(Shader.Find("Engine/Shadow"));
        // No shadow falls so far away.
        MeshRenderer far = AddSheet(new Material(Shader.Find("Engine/Lit")), z: 300);
        (far.LightMapIndex, far.CastShadows) = (0, false);
        Engine.Graphics.LightMaps = [new Texture(1, 1)];
        Shader.WarmUp();
        int compiled = ShaderProgram.Count;
        Draw();
        // The map of shadows knows neither fog nor light.
        Assert.Equal(compiled + 1, ShaderProgram.Count);
    }

    [WindowFact]
    public void A_picture_can_be_read_whatever_was_drawn_since_it_was_made()
    {
        Texture red = Filled(mRed), blue = Filled(mBlue);
        Engine.Graphics.Blit(red, mPicture);
        Engine.Graphics.Blit(blue, mPicture);
        var fresh = new RenderTexture(8, 8, 0);
        Engine.Graphics.SetTarget(fresh);
        Engine.Graphics.Clear(false, true, new(0, 1, 0));
        Engine.Graphics.Blit(red, mPicture);
        Engine.Graphics.Blit(fresh, mPicture);
        Assert.Equal(mGreen, Center());
    }

    /// <summary>Glow begins with a small copy: a spark must not come and go as the picture moves.</summary>
    [WindowFact]
    public void A_small_copy_is_the_mean_of_all_that_falls_into_its_pixels()
    {
        for (int place = 0; place < 32; place += 3)
        {
            var spark = new Texture(32, 32);
            spark.SetPixels([.. Enumerable.Range(0, 32 * 32).Select(i => i == place * 32 + place ? new Color32(255, 255, 255) : mBlack)]);
            var small = new RenderTexture(2, 2, 0);
            Engine.Graphics.Blit(spark, small);
            Assert.Equal(1, small.ReadPixels()[place / 16 * 3].R);
        }
    }

    [WindowFact]
    public void Lines_are_drawn_as_the_camera_sees_them()
    {
        new SceneObject("lines").AddComponent<DrawsLines>();
        Step();
        AddSheet(Plain(mBlue), z: 1);
        Assert.Equal(mRed, Draw());
        AddSheet(Plain(mBlue), z: -1);
        Assert.Equal(mBlue, Draw());
    }

    [WindowFact]
    public void Lines_take_a_material_s_colour_and_their_own()
    {
        Material tinted = Plain(new Color(1, 1, 0));
        new SceneObject("lines").AddComponent<DrawsLines>().Material = tinted;
        Step();
        Assert.Equal(new Color32(255, 255, 0), Draw());
        tinted.Shader = Shader.Find("Engine/Unlit");
        Assert.Equal(mRed, Draw());
    }

    [WindowFact]
    public void A_quad_before_the_camera_fills_its_view()
    {
        (mCamera.Orthographic, mCamera.FieldOfView, mCamera.Aspect) = (false, 60, 2);
        float height = 2 * MathF.Tan(MathF.PI / 6);
        Transform sheet = Shapes.Place("mask", Mesh.Quad, Plain(mRed), default).Transform;
        sheet.SetParent(mCamera.Transform, keepWorld: false);
        sheet.LocalPosition = Vector3.UnitZ;
        sheet.LocalScale = new(height * 2, height, 1);
        mCamera.Render();
        Assert.All(mPicture.ReadPixels(), pixel => Assert.Equal(mRed, pixel));
        sheet.LocalScale *= 0.9f;
        mCamera.Render();
        Color32[] smaller = mPicture.ReadPixels();
        Assert.All([0, 31, 31 * 32, 32 * 32 - 1], corner => Assert.Equal(mBlack, smaller[corner]));
    }

    [WindowFact]
    public void Edges_are_smoothed_unless_that_is_switched_off()
    {
        foreach (float z in (float[])[0, 1])
            AddSheet(Plain(mRed), z: z).Transform.EulerAngles = new(0, 0, 20);
        Assert.All([32, 1024], size => Assert.True(ShadesIn(mCamera, size) > 2, $"{size} pixels"));
        Engine.Graphics.Samples = 4;
        Assert.True(ShadesIn(mCamera, 32) > 2);
        Engine.Graphics.Samples = 0;
        Assert.All([32, 1024], size => Assert.Equal(2, ShadesIn(mCamera, size)));

        static int ShadesIn(Camera camera, int size)
        {
            RenderTexture picture = RenderTexture.GetTemporary(size, size, 24);
            camera.Target = picture;
            camera.Render();
            int shades = picture.ReadPixels().Distinct().Count();
            RenderTexture.ReturnTemporary(picture);
            return shades;
        }
    }

    /// <summary>Otherwise the window that shows the picture would show the background's colour around it.</summary>
    [WindowFact]
    public void The_smooth_outline_of_what_has_nothing_behind_it_keeps_its_colour()
    {
        AddSheet(Plain(mRed)).Transform.EulerAngles = new(0, 0, 20);
        Step();
        mCamera.Background = default;
        foreach (int size in (int[])[32, 1024])
        {
            mCamera.Target = new RenderTexture(size, size);
            mCamera.Render();
            Color32[] seen = [.. mCamera.Target.ReadPixels().Where(pixel => pixel.A > 0)];
            Assert.Contains(seen, pixel => pixel.A is > 50 and < 200);
            Assert.DoesNotContain(seen, pixel => (pixel.R, pixel.G, pixel.B) != (255, 0, 0));
        }

        // Nor is time spent on it where nobody wants one.
        mCamera.Target = RenderTexture.GetTemporary(32, 32, 24, highRange: false, isSmooth: false);
        mCamera.Render();
        Assert.DoesNotContain(mCamera.Target.ReadPixels(), pixel => pixel.A is > 0 and < 255);
    }

    [WindowFact]
    public void What_one_camera_has_drawn_stays_beside_the_part_of_another()
    {
        AddSheet(Plain(mRed));
        mCamera.Background = default;
        mCamera.Render();
        mCamera.Background = new(0, 0, 1);
        mCamera.Viewport = new(0, 0, 0.25f, 1);
        Assert.Equal(mRed, Draw());
    }

    [WindowFact]
    public void What_lies_beside_the_view_is_ready_when_the_camera_turns_to_it()
    {
        AddSheet(Plain(mRed)).Transform.Position = new(20, 0, 0);
        mCamera.Rehearse();
        int compiled = ShaderProgram.Count;
        Assert.Equal(mBlack, Draw());
        mCamera.Transform.Position = new(20, 0, -5);
        Assert.Equal((mRed, compiled), (Draw(), ShaderProgram.Count));
    }

    private sealed class NamePlates : Renderer
    {
        private readonly DrawBuffer mBuffer = new();

        public override Bounds Bounds => new(Transform.Position, Vector3.One);

        protected internal override void AddToDrawList(Camera camera, DrawList list)
        {
            var vertices = new UIVertex[40];
            var indices = new List<int>();
            for (int i = 0; i < vertices.Length; i += 4)
            {
                foreach ((int corner, Vector3 place) in Sheet().Positions.Index())
                    vertices[i + corner].Position = place;
                indices.AddRange([i, i + 1, i + 2, i, i + 2, i + 3]);
            }
            mBuffer.Fill(vertices, [.. indices]);
            list.Add(mBuffer, 0, indices.Count, Transform.LocalToWorld, Transform.Position, GetMaterial(0));
        }
    }

    private sealed class DrawsLines : Behaviour
    {
        public Material? Material;

        protected internal override void OnAfterScene(Camera camera)
        {
            // As thick as a few pixels, for nobody promises through which ones a line runs.
            for (float y = -0.1f; y < 0.1f; y += 0.01f)
            {
                Vector3[] ends = [new(-1, y, 0), new(1, y, 0)];
                if (Material == null)
                    Engine.Graphics.DrawLines(ends, mRed);
                else
                    Engine.Graphics.DrawLines(ends, Material, mRed);
            }
        }
    }

    private sealed class DrawsOver : Behaviour
    {
        public Texture Picture = null!;

        protected internal override void OnAfterRender(Camera camera) => Engine.Graphics.Blit(Picture, null);
    }

    private sealed class LendsTarget : Behaviour
    {
        public RenderTexture Picture = null!;

        protected internal override void OnBeforeRender(Camera camera) => camera.Target = Picture;

        protected internal override void OnAfterRender(Camera camera)
        {
            camera.Target = null;
            Engine.Graphics.Blit(Picture, null);
        }
    }

    private sealed class FailingEffect : Behaviour
    {
        protected internal override void OnImage(RenderTexture source, RenderTexture? destination) =>
            throw new InvalidOperationException("on purpose");
    }

    private sealed class DrawsEarly : Behaviour
    {
        public Color32 Seen;

        protected internal override void OnFrame()
        {
            Camera camera = GetComponent<Camera>()!;
            camera.Render();
            Seen = camera.Target!.ReadPixels()[16 * 32 + 16];
        }
    }

    protected sealed class Copy : Behaviour
    {
        public int SeenWidth;

        protected internal override void OnImage(RenderTexture source, RenderTexture? destination)
        {
            SeenWidth = source.Width;
            Engine.Graphics.Blit(source, destination);
        }
    }

    public override void Dispose()
    {
        uint error = Gpu.LastError;
        base.Dispose();
        Assert.Equal(0u, error);
    }

    protected Color32 Draw()
    {
        mCamera.Render();
        return Center();
    }

    private Color32 Center() => mPicture.ReadPixels()[16 * 32 + 16];

    private static Texture Filled(Color32 color)
    {
        var texture = new Texture(1, 1);
        texture.SetPixels([color]);
        return texture;
    }

    protected static Material Plain(Color color)
    {
        Shader? shader = Shader.Find("Test/Plain");
        return new Material(shader == null ? Shader.Parse("Plain.shader", PLAIN) : shader) { Color = color };
    }

    protected static MeshRenderer AddSheet(Material material, float z = 0) =>
        Shapes.Place("sheet", Sheet(), material, new(0, 0, z)).GetComponent<MeshRenderer>()!;

    private static Mesh Sheet()
    {
        var mesh = new Mesh { Positions = [new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)] };
        mesh.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        mesh.RecalculateNormals();
        return mesh;
    }
}
