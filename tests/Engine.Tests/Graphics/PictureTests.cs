using Xunit;

namespace Engine.Tests.Graphics;

public sealed class PictureTests : PictureTest
{
    [WindowFact]
    public void A_valley_in_the_mist_with_a_pond_that_one_sees_through()
    {
        Valley.Build();
        Step(2);
        Pictures.Compare("valley");
    }

    /// <summary>The picture is made small, its bright parts are blurred and laid over it again, and its edges darken.</summary>
    [WindowFact]
    public void A_chain_of_blits_lets_the_light_glow()
    {
        Camera camera = Valley.Build();
        camera.SceneObject.AddComponent<Glow>();
        Step(2);
        Pictures.Compare("glow");
    }

    [WindowFact]
    public void Cameras_share_the_window_and_the_scene()
    {
        Camera main = Valley.Build();
        main.Viewport = new(0, 0, 0.62f, 1);
        AddCamera(1, new(0.62f, 0.5f, 0.38f, 0.5f), new(5.5f, 9, 6), new(5.5f, 7.5f, 17));

        // From above, as a map: without fog or sky, drawn into a texture that hangs in the last corner.
        Camera map = AddCamera(-1, new(0, 0, 1, 1), new(0, 60, 12), new(0, 0, 12.01f));
        (map.Orthographic, map.OrthographicSize, map.Clear) = (true, 16, ClearMode.Color);
        map.Target = new RenderTexture(256, 256);
        map.SceneObject.AddComponent<WithoutFog>();
        Camera corner = AddCamera(2, new(0.62f, 0, 0.38f, 0.5f), new(0, 500, -1), new(0, 500, 0));
        (corner.Orthographic, corner.OrthographicSize) = (true, 0.55f);
        (corner.Clear, corner.Background) = (ClearMode.Color, new(0.106f, 0.125f, 0.188f));
        var sheet = new Mesh { Positions = [new(-0.5f, -0.5f, 0), new(-0.5f, 0.5f, 0), new(0.5f, 0.5f, 0), new(0.5f, -0.5f, 0)] };
        sheet.SetCoordinates(0, [new(0, 0), new(0, 1), new(1, 1), new(1, 0)]);
        sheet.SetTriangles(0, [0, 1, 2, 0, 2, 3]);
        Shapes.Place("map", sheet, new Material(Shader.Find("Engine/Blit")) { MainTexture = map.Target }, new(0, 500, 0));
        Step(2);
        Pictures.Compare("cameras");
    }

    private static Camera AddCamera(float depth, Rect viewport, Vector3 from, Vector3 to)
    {
        var camera = new SceneObject("camera", typeof(Camera)).GetComponent<Camera>()!;
        camera.Transform.Position = from;
        camera.Transform.LookAt(to);
        (camera.Depth, camera.Viewport, camera.Clear, camera.FieldOfView) = (depth, viewport, ClearMode.Sky, 40);
        return camera;
    }

    private sealed class WithoutFog : Behaviour
    {
        protected internal override void OnBeforeRender(Camera camera) => Engine.Graphics.Fog = false;
        protected internal override void OnAfterRender(Camera camera) => Engine.Graphics.Fog = true;
    }

    private sealed class Glow : Behaviour
    {
        private Material mMaterial = null!;

        protected internal override void OnCreated() => mMaterial = new Material(Shader.Parse("Glow.shader", GLOW));

        protected internal override void OnImage(RenderTexture source, RenderTexture? destination)
        {
            RenderTexture a = RenderTexture.GetTemporary(source.Width / 4, source.Height / 4);
            RenderTexture b = RenderTexture.GetTemporary(source.Width / 4, source.Height / 4);
            Engine.Graphics.Blit(source, a, mMaterial, 0);
            for (int i = 1; i <= 3; i++)
            {
                mMaterial.Set("_Step", new Vector4(i, 0, 0, 0));
                Engine.Graphics.Blit(a, b, mMaterial, 1);
                mMaterial.Set("_Step", new Vector4(0, i, 0, 0));
                Engine.Graphics.Blit(b, a, mMaterial, 1);
            }
            mMaterial.Set("_GlowTex", a);
            Engine.Graphics.Blit(source, destination, mMaterial, 2);
            RenderTexture.ReturnTemporary(a);
            RenderTexture.ReturnTemporary(b);
        }

        private const string HEAD = """
            shared
            #include "engine"
            varying vec2 vCoord;
            """;

        private const string VERTEX = """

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

        private const string GLOW = $$"""
            shader "Test/Glow"
            property texture _MainTex
            property texture _GlowTex black
            property vector _Step

            {{HEAD}}
            pass bright {{VERTEX}}
            void main()
            {
                vec3 color = texture(_MainTex, vCoord).rgb;
                oColor = vec4(color * smoothstep(0.55, 0.95, dot(color, vec3(0.3, 0.6, 0.1))), 1.0);
            }

            pass blur {{VERTEX}}
            void main()
            {
                vec2 step = _Step.xy * _MainTex_TexelSize.xy;
                oColor = texture(_MainTex, vCoord) * 0.4 + (texture(_MainTex, vCoord + step) + texture(_MainTex, vCoord - step)) * 0.3;
            }

            pass join {{VERTEX}}
            void main()
            {
                vec3 color = texture(_MainTex, vCoord).rgb + texture(_GlowTex, vCoord).rgb * vec3(0.55, 0.45, 0.30);
                vec2 fromCenter = vCoord - 0.5;
                oColor = vec4(color * (1.0 - dot(fromCenter, fromCenter) * 0.9), 1.0);
            }
            """;
    }
}
