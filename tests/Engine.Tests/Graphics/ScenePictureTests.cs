/*
 * Draws one small scene in three variants and compares the results with the stored pictures
 * "valley", "glow" and "cameras". Each test builds the valley, adds what it examines, takes two
 * steps and then calls Pictures.Compare, so the whole setup has to be done before Step. AddCamera
 * gives the additional cameras common settings, which a test can override afterwards. FogDisabler
 * and Glow are behaviours added to a camera, whose hooks act while it draws.
 */
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>Compares whole images of a small scene with stored ones.</summary>
public sealed class ScenePictureTests : PictureTest
{
    [WindowFact]
    public void A_scene_with_fog_shadows_and_transparent_water_looks_as_stored()
    {
        Valley.Build();
        Step(2);
        Pictures.Compare("valley");
    }

    /// <summary>
    /// The effect copies the bright parts into a smaller image, blurs them, and adds them to the original image.
    /// </summary>
    [WindowFact]
    public void An_image_effect_can_consist_of_several_blits()
    {
        Camera camera = Valley.Build();
        camera.SceneObject.AddComponent<Glow>();
        Step(2);
        Pictures.Compare("glow");
    }

    [WindowFact]
    public void Several_cameras_can_show_the_scene_in_parts_of_the_window()
    {
        Camera main = Valley.Build();
        // The main camera keeps the left 62 percent of the width. The cameras that start at x =
        // 0.62 share the other 38 percent, each with half of the height.
        main.Viewport = new(0, 0, 0.62f, 1);
        // The upper right part shows the tower.
        AddCamera(depth: 1, new(0.62f, 0.5f, 0.38f, 0.5f), position: new(5.5f, 9, 6), target: new(5.5f, 7.5f, 17));

        // A camera above the scene draws a map without fog and sky into a texture.
        Camera map = AddCamera(depth: -1, new(0, 0, 1, 1), position: new(0, 60, 12), target: new(0, 0, 12.01f));
        // The map camera's target is at z = 12.01 rather than 12, because a view straight down
        // would leave open which way is up. The small tilt makes +z the top of the map.
        map.Orthographic = true;
        // The size is half the height of the view, so the square texture shows about 32 by 32
        // units, from x = -16 to 16.
        map.OrthographicSize = 16;
        map.Clear = ClearMode.Color;
        // The texture has to exist before mapMaterial is created, which takes it from here.
        map.Target = new RenderTexture(256, 256);
        map.SceneObject.AddComponent<FogDisabler>();

        // The lower right part shows a quad with this texture, high above the scene.
        Camera lowerRight = AddCamera(depth: 2, new(0.62f, 0, 0.38f, 0.5f), position: new(0, 500, -1), target: new(0, 500, 0));
        lowerRight.Orthographic = true;
        lowerRight.OrthographicSize = 0.55f;
        lowerRight.Clear = ClearMode.Color;
        lowerRight.Background = new(0.106f, 0.125f, 0.188f);
        var mapMaterial = new Material(Shader.Find("Engine/Blit")) { MainTexture = map.Target };
        Shapes.AddObject("map", Mesh.Quad, mapMaterial, new(0, 500, 0));

        Step(2);
        Pictures.Compare("cameras");
    }

    private static Camera AddCamera(float depth, Rect viewport, Vector3 position, Vector3 target)
    {
        var camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        camera.Transform.Position = position;
        // LookAt depends on where the camera stands, so the position is set first.
        camera.Transform.LookAt(target);
        camera.Depth = depth;
        camera.Viewport = viewport;
        camera.Clear = ClearMode.Sky;
        camera.FieldOfView = 40;
        return camera;
    }

    /// <summary>Disables the fog while the camera draws.</summary>
    private sealed class FogDisabler : Behaviour
    {
        /// <summary>
        /// The fog is a global setting, so it has to be restored for the other cameras.
        /// OnAfterRender sets it to true without remembering the earlier value, which relies on
        /// Valley.Build having enabled it.
        /// </summary>
        protected internal override void OnBeforeRender(Camera camera) => Engine.Graphics.Fog = false;
        protected internal override void OnAfterRender(Camera camera) => Engine.Graphics.Fog = true;
    }

    private sealed class Glow : Behaviour
    {
        // The passes of the shader.
        private const int COPY_BRIGHT_PARTS = 0, BLUR = 1, ADD_GLOW = 2;

        private Material mMaterial = null!;

        protected internal override void OnCreated() => mMaterial = new Material(Shader.Parse("Glow.shader", SHADER));

        protected internal override void OnImage(RenderTexture source, RenderTexture? destination)
        {
            // A quarter of the width and height leaves a sixteenth of the pixels to blur, and a
            // step of one texel here spans four pixels of the source.
            RenderTexture glow = RenderTexture.GetTemporary(source.Width / 4, source.Height / 4);
            RenderTexture other = RenderTexture.GetTemporary(source.Width / 4, source.Height / 4);
            Engine.Graphics.Blit(source, glow, mMaterial, COPY_BRIGHT_PARTS);
            // Each round blurs sideways into the second texture and vertically back, so the result
            // is in glow again. The distances 1, 2 and 3 add up to a reach of 6 texels in each
            // direction, or 24 pixels of the source.
            for (int distance = 1; distance <= 3; distance++)
            {
                mMaterial.Set("_Step", new Vector4(distance, 0, 0, 0));
                Engine.Graphics.Blit(glow, other, mMaterial, BLUR);
                mMaterial.Set("_Step", new Vector4(0, distance, 0, 0));
                Engine.Graphics.Blit(other, glow, mMaterial, BLUR);
            }
            mMaterial.Set("_GlowTex", glow);
            Engine.Graphics.Blit(source, destination, mMaterial, ADD_GLOW);
            // The last blit still reads glow, so the textures go back to the pool only after it.
            RenderTexture.ReturnTemporary(glow);
            RenderTexture.ReturnTemporary(other);
        }

        private const string SHARED_SECTION = """
            shared
            #include "engine"
            varying vec2 vCoord;
            """;

        /// <summary>The vertex section of each pass, and the beginning of its fragment section.</summary>
        private const string VERTEX_SECTION = """

            vertex
            void main()
            {
                Vertex v = ReadVertex();
                vCoord = v.coord;
                gl_Position = ToClip(v.position);
            }

            fragment
            out vec4 oColor;

            """;

        /// <summary>
        /// The passes are chosen by position, so bright, blur and join must stay in the order of
        /// the constants 0, 1 and 2. The blur weights 0.4 + 2 * 0.3 add up to 1, which keeps the
        /// brightness. The last pass darkens the edges: in a corner, the squared distance is 0.5,
        /// which leaves 1 - 0.5 * 0.9 = 0.55 of the colour. Because of the two dollar signs, only
        /// double braces insert text.
        /// </summary>
        private const string SHADER = $$"""
            shader "Test/Glow"
            property texture _MainTex
            property texture _GlowTex black
            property vector _Step

            {{SHARED_SECTION}}
            pass bright {{VERTEX_SECTION}}
            void main()
            {
                vec3 color = texture(_MainTex, vCoord).rgb;
                oColor = vec4(color * smoothstep(0.55, 0.95, dot(color, vec3(0.3, 0.6, 0.1))), 1.0);
            }

            pass blur {{VERTEX_SECTION}}
            void main()
            {
                vec2 step = _Step.xy * _MainTex_TexelSize.xy;
                oColor = texture(_MainTex, vCoord) * 0.4 + (texture(_MainTex, vCoord + step) + texture(_MainTex, vCoord - step)) * 0.3;
            }

            pass join {{VERTEX_SECTION}}
            void main()
            {
                vec3 color = texture(_MainTex, vCoord).rgb + texture(_GlowTex, vCoord).rgb * vec3(0.55, 0.45, 0.30);
                vec2 fromCenter = vCoord - 0.5;
                oColor = vec4(color * (1.0 - dot(fromCenter, fromCenter) * 0.9), 1.0);
            }
            """;
    }
}
