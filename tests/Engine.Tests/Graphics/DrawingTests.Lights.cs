using Xunit;

namespace Engine.Tests.Graphics;

/// <content>Tests of lights and shadows.</content>
public partial class DrawingTests
{
    /// <summary>The colour of a white square in the light of a lamp or sun with the colour (0.5, 0, 0).</summary>
    private static readonly Color32 mHalfRed = new(128, 0, 0);

    [WindowFact]
    public void Lights_shine_on_the_layers_of_their_mask()
    {
        const int LAYER = 3;
        Engine.Graphics.Ambient = Color.Black;
        MeshRenderer square = AddSquare(new Material(Shader.Find("Engine/Lit")));
        square.SceneObject.Layer = LAYER;
        Assert.Equal(mBlack, DrawCenter());

        var light = new SceneObject("light", typeof(Light)).GetComponent<Light>()!;
        light.Color = new(0.5f, 0, 0);
        light.CullingMask = 1 << LAYER;
        Assert.Equal(mHalfRed, DrawCenter());
        light.CullingMask = 1 << LAYER - 1;
        Assert.Equal(mBlack, DrawCenter());

        // A point light becomes darker with the distance, which is 1 metre here.
        light.CullingMask = -1;
        light.Kind = LightKind.Point;
        light.Range = 4;
        light.Transform.Position = new(0, 0, -1);
        Assert.InRange(DrawCenter().R, 60, mHalfRed.R - 1);
        light.Range = 0.5f;
        Assert.Equal(mBlack, DrawCenter());
    }

    [WindowFact]
    public void Shadows_change_with_the_object_that_casts_them()
    {
        Engine.Graphics.Ambient = Color.Black;
        MeshRenderer ground = AddSquare(new Material(Shader.Find("Engine/Lit")));
        var sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        sun.Color = new(0.5f, 0, 0);
        sun.Shadows = true;
        Assert.Equal(mHalfRed, DrawCenter());

        // The caster stands behind the camera, between the sun and the ground.
        MeshRenderer caster = AddSquare(CreateMaterial(mRed), z: -20);
        (Action Change, Color32 Expected)[] changes =
        [
            (() => { }, mBlack),
            (() => caster.Transform.Position = new(2, 0, -20), mHalfRed),
            (() => caster.Transform.Position = new(0, 0, -20), mBlack),
            (() => caster.CastShadows = false, mHalfRed),
            (() => caster.CastShadows = true, mBlack),
            (() => SetAlphaAndMove(0.5f, z: -21), mHalfRed),
            (() => SetAlphaAndMove(1, z: -20), mBlack),
            (() => ground.ReceiveShadows = false, mHalfRed),
            (() => ground.ReceiveShadows = true, mBlack),
            (() => EngineObject.Destroy(caster.SceneObject), mHalfRed),
        ];
        for (int i = 0; i < changes.Length; i++)
        {
            changes[i].Change();
            Assert.True(changes[i].Expected == DrawCenter(), $"change {i}");
        }

        // The shadow map is only drawn again if an object has moved.
        void SetAlphaAndMove(float alpha, float z)
        {
            caster.SharedMaterial!.Set("_Transparency", alpha);
            caster.Transform.Position = new(0, 0, z);
        }
    }

    /// <summary>Software rendering checks for each triangle of a large object whether a shadow may fall on it.</summary>
    [WindowFact]
    public void Shadows_on_a_large_object_look_like_those_on_many_small_ones()
    {
        const int SIDE = 4;
        Engine.Graphics.Ambient = Color.Black;
        mCamera.OrthographicSize = SIDE / 2f;
        mCamera.Transform.EulerAngles = new(10, 0, 0);

        // The ground exists twice: as one mesh, and as separate tiles.
        var material = new Material(Shader.Find("Engine/Lit"));
        Mesh tile = CreateSquare();
        var triangles = new List<(Vector3, Vector3, Vector3, Color)>();
        var tiles = new List<SceneObject>();
        for (int i = 0; i < SIDE * SIDE; i++)
        {
            var center = new Vector3(i % SIDE - (SIDE - 1) / 2f, i / SIDE - (SIDE - 1) / 2f, 0);
            Vector3[] corners = [.. tile.Positions.Select(corner => corner + center)];
            triangles.Add((corners[0], corners[1], corners[2], Color.White));
            triangles.Add((corners[0], corners[2], corners[3], Color.White));
            tiles.Add(Shapes.AddObject("tile", tile, material, center));
        }
        SceneObject large = Shapes.AddObject("large", Shapes.CreateMesh("large", triangles), material);
        SceneObject caster = Shapes.AddObject("caster", CreateSquare(), material, scale: 0.4f);
        var sun = new SceneObject("sun", typeof(Light));
        sun.GetComponent<Light>()!.Shadows = true;

        for (int i = 0; i < 12; i++)
        {
            caster.Transform.Position = new(MathF.Sin(i * 1.7f), MathF.Cos(i * 2.3f), -0.2f * i - 0.3f);
            sun.Transform.EulerAngles = new(i * 5 - 30, 20 - i * 4, 0);
            Assert.Equal(DrawGround(isLarge: false), DrawGround(isLarge: true));
        }

        Color32[] DrawGround(bool isLarge)
        {
            large.SetActive(isLarge);
            foreach (SceneObject tileObject in tiles)
                tileObject.SetActive(!isLarge);
            mCamera.Render();
            return mImage.ReadPixels();
        }
    }

    /// <summary>
    /// The wall consists of 20 x 20 tiles. The alpha of its left half is 0, which means that the sun never reaches it. The
    /// shader shows the keyword SUNLESS as red and the keyword LAMP as green.
    /// </summary>
    [WindowFact]
    public void Parts_of_a_large_object_without_sunlight_use_only_the_keywords_that_apply_there()
    {
        const int SIDE = 20;
        const string LAMP = "LAMP";
        string shader = SHADER.Replace("keyword BLUE", "keyword SUNLESS LAMP\ntag SunInAlpha true").Replace("#ifdef BLUE", """
                oColor = vec4(0.0, 0.0, 0.0, 1.0);
            #ifdef SUNLESS
                oColor.r = 1.0;
            #endif
            #ifdef LAMP
                oColor.g = 1.0;
            #endif
            #if 0
            """);
        var triangles = new List<(Vector3, Vector3, Vector3, Color)>();
        for (int row = 0; row < SIDE; row++)
            for (int column = 0; column < SIDE; column++)
            {
                Color color = Color.White with { A = column < SIDE / 2 ? 0 : 1 };
                Vector3 lowerLeft = GetCorner(row, column), lowerRight = GetCorner(row, column + 1);
                Vector3 upperLeft = GetCorner(row + 1, column), upperRight = GetCorner(row + 1, column + 1);
                triangles.Add((lowerLeft, upperLeft, upperRight, color));
                triangles.Add((lowerLeft, upperRight, lowerRight, color));
            }
        Shapes.AddObject("wall", Shapes.CreateMesh("wall", triangles), new Material(Shader.Parse("t", shader)));

        // The lamp only shines in the upper left corner. Parts in sunlight still use its keyword, wherever they are. All
        // variants are compiled in advance.
        Engine.Graphics.SetGlobalKeyword(LAMP, new Bounds(new(-0.9f, 0.9f, 0), new(0.1f)));
        mCamera.Rehearse();
        int compiledCount = ShaderProgram.Count;
        AssertColors(atLamp: mYellow, withoutSun: mRed, inSun: mGreen);
        Assert.Equal(compiledCount, ShaderProgram.Count);

        // The lamp shines everywhere, and then nowhere.
        Engine.Graphics.SetGlobalKeyword(LAMP, true);
        AssertColors(atLamp: mYellow, withoutSun: mYellow, inSun: mGreen);
        Engine.Graphics.SetGlobalKeyword(LAMP, false);
        AssertColors(atLamp: mRed, withoutSun: mRed, inSun: mBlack);

        static Vector3 GetCorner(int row, int column) => new(column * 2f / SIDE - 1, row * 2f / SIDE - 1, 0);

        void AssertColors(Color32 atLamp, Color32 withoutSun, Color32 inSun)
        {
            mCamera.Render();
            Color32[] pixels = mImage.ReadPixels();
            // The lamp is at the upper left, the dark half at the left, and the half in sunlight at the right.
            Assert.Equal(atLamp, pixels[30 * IMAGE_SIZE + 1]);
            Assert.Equal(withoutSun, pixels[5 * IMAGE_SIZE + 5]);
            Assert.Equal(inSun, pixels[16 * IMAGE_SIZE + 25]);
        }
    }

    /// <summary>
    /// Software rendering computes the light at the vertices where possible. Objects with the keyword CUTOUT always have
    /// light for each pixel, so the test compares both. "_Cutoff" is 0, so that the keyword has no other effect.
    /// </summary>
    [WindowFact]
    public void Light_for_each_vertex_looks_like_light_for_each_pixel()
    {
        const int MAX_DIFFERENCE = 3;
        Mesh ball = Shapes.CreateMesh("ball", Shapes.CreateTurnedShape(
            7, new(0.8f, 0.5f, 0.3f), (0, -0.9f), (0.8f, -0.3f), (0.7f, 0.4f), (0, 0.9f)));
        var material = new Material(Shader.Find("Engine/Lit"));
        material.Set("_Cutoff", 0f);
        Shapes.AddObject("ball", ball, material);
        Shapes.AddObject("caster", CreateSquare(), material, new(0.4f, 0, -3), scale: 0.5f);
        Engine.Graphics.Fog = true;
        Engine.Graphics.FogStart = 0;
        Engine.Graphics.FogEnd = 30;
        var sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        sun.Shadows = true;

        foreach (Vector3 angles in (Vector3[])[default, new(30, 50, 0), new(70, -40, 0)])
        {
            sun.Transform.EulerAngles = angles;
            AssertLooksTheSame();
        }
        Shapes.SmoothNormals(ball);
        AssertLooksTheSame();

        void AssertLooksTheSame()
        {
            material.SetKeyword("CUTOUT", false);
            mCamera.Render();
            Color32[] vertexLit = mImage.ReadPixels();
            material.SetKeyword("CUTOUT", true);
            mCamera.Render();
            Color32[] pixelLit = mImage.ReadPixels();
            foreach ((Color32 a, Color32 b) in pixelLit.Zip(vertexLit))
            {
                Assert.InRange(Math.Abs(a.R - b.R), 0, MAX_DIFFERENCE);
                Assert.InRange(Math.Abs(a.G - b.G), 0, MAX_DIFFERENCE);
                Assert.InRange(Math.Abs(a.B - b.B), 0, MAX_DIFFERENCE);
            }
        }
    }

    /// <summary>
    /// Software rendering does this with the keyword FINE, because it is faster. The shader of this test draws blue if the
    /// keyword is enabled, and red otherwise.
    /// </summary>
    [WindowFact]
    public void Light_on_distant_characters_is_computed_for_each_vertex_with_software_rendering()
    {
        Mesh ball = Shapes.CreateMesh("ball", Shapes.CreateTurnedShape(
            16, Color.White, (0, -0.5f), (0.35f, -0.35f), (0.5f, 0), (0.35f, 0.35f), (0, 0.5f)));
        ball.BindPoses = [Matrix4x4.Identity];
        ball.BoneWeights = [.. Enumerable.Repeat(new BoneWeight { Weight0 = 1 }, ball.VertexCount)];
        ball.LevelsTask = MeshLevels.ComputeAsync(ball);
        Poll.Until(() => ball.Levels is not null, "versions of the mesh with fewer triangles");
        string shader = SHADER.Replace(SHADER_NAME, "Test/Fine").Replace("BLUE", "FINE");
        var character = new SceneObject("character", typeof(SkinnedMeshRenderer)).GetComponent<SkinnedMeshRenderer>()!;
        character.Mesh = ball;
        character.Bones = [null];
        character.SharedMaterial = new Material(Shader.Parse("f", shader)) { Color = mRed };

        mCamera.Rehearse();
        int compiledCount = ShaderProgram.Count;
        Assert.Equal(Gpu.IsSoftware ? mBlue : mRed, DrawCenter());

        // The camera now sees only an area of 2 cm, so the triangles are large.
        mCamera.OrthographicSize = 0.01f;
        Assert.Equal(mRed, DrawCenter());
        Assert.Equal(compiledCount, ShaderProgram.Count);
    }

    [WindowFact]
    public void The_shadow_map_of_a_camera_is_only_drawn_again_after_an_object_has_moved()
    {
        AddSquare(new Material(Shader.Find("Engine/Lit")));
        MeshRenderer near = AddSquare(CreateMaterial(mRed), z: -3);
        MeshRenderer distant = AddSquare(CreateMaterial(mRed), z: 30);
        distant.Transform.Position += new Vector3(20, 0, 0);
        new SceneObject("sun").AddComponent<Light>().Shadows = true;
        Camera secondCamera = new SceneObject("second").AddComponent<Camera>();
        secondCamera.Transform.Position = new(0, 0, -8);
        Camera cameraWithoutLayers = new SceneObject("without layers").AddComponent<Camera>();
        cameraWithoutLayers.CullingMask = 0;

        Step();
        int callsWithShadowMaps = Gpu.DrawCalls;
        Step();
        int callsWithoutShadowMaps = Gpu.DrawCalls;
        Step();
        Assert.Equal(callsWithoutShadowMaps, Gpu.DrawCalls);
        Assert.True(callsWithShadowMaps > callsWithoutShadowMaps);
        Assert.NotNull(mCamera.ShadowMap);
        Assert.NotNull(secondCamera.ShadowMap);
        Assert.Null(cameraWithoutLayers.ShadowMap);

        near.Transform.Position += new Vector3(0, 0.1f, 0);
        Step();
        Assert.True(Gpu.DrawCalls > callsWithoutShadowMaps);
    }

    [WindowFact]
    public void A_light_map_replaces_directional_lights()
    {
        Engine.Graphics.Ambient = Color.Black;
        _ = new SceneObject("sun", typeof(Light));
        var map = new Texture(2, 1) { Filter = TextureFilter.Point };
        map.SetPixels([mBlack, new(0, 64, 0)]);
        Engine.Graphics.LightMaps = [null, map];
        MeshRenderer square = AddSquare(new Material(Shader.Find("Engine/Lit")));
        square.LightMapIndex = 1;
        // The offset of 0.7 leads to the second pixel.
        square.LightMapOffset = new(0.1f, 1, 0.7f, 0);

        // Light maps contain half of the brightness, so that they can also make surfaces brighter.
        Assert.Equal(new Color32(0, 2 * 64, 0), DrawCenter());
    }

    [WindowFact]
    public void Invalid_graphics_settings_do_not_prevent_drawing()
    {
        foreach (float fineness in (ReadOnlySpan<float>)[float.NaN, 0, 1e30f])
            Assert.Throws<ArgumentOutOfRangeException>(() => Engine.Graphics.Fineness = fineness);
        Engine.Graphics.LightMaps = null!;
        Engine.Graphics.Ambient = Color.White;
        AddSquare(new Material(Shader.Find("Engine/Lit")));

        Assert.NotEqual(mBlack, DrawCenter());
    }
}
