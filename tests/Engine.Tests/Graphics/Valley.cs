namespace Engine.Tests.Graphics;

/// <summary>A small highland scene in the game's own look: meadows, larches, a watch tower, a pond and mist.</summary>
internal static class Valley
{
    private static readonly Color mMeadow = Paint("6FA04E"), mDryMeadow = Paint("A9AE5C"),
        mRock = Paint("8E8C94"), mLarch = Paint("4E8056"),
        mGoldLarch = Paint("D09A45"), mTrunk = Paint("6B4A3A"), mWall = Paint("E8D8B8"), mRoof = Paint("C4623F"), mBanner = Paint("D64545");

    public static Camera Build()
    {
        Engine.Graphics.Fog = true;
        Engine.Graphics.FogColor = Paint("DCE4DC");
        (Engine.Graphics.FogStart, Engine.Graphics.FogEnd) = (16, 105);
        Engine.Graphics.Ambient = Paint("7C83A0");

        var sun = new SceneObject("sun", typeof(Light));
        sun.Transform.EulerAngles = new(38, 118, 0);
        sun.GetComponent<Light>()!.Color = Paint("FFE2B0");
        sun.GetComponent<Light>()!.Intensity = 0.68f;
        sun.GetComponent<Light>()!.Shadows = true;

        var material = new Material(Shader.Find("Engine/Lit"));
        Shapes.Place("land", Land(), material);
        Plant(material);
        Mesh tower = Shapes.Make("tower", Tower());
        Shapes.Place("tower", tower, material, new(5.5f, HeightAt(5.5f, 17), 17), 22.5f);

        var water = new Material(Shader.Find("Engine/Transparent")) { Color = Paint("5FA8C8") with { A = 0.62f } };
        Shapes.Place("pond", Shapes.Make("pond", Disc(6.2f)), water, new(-4.2f, -1.15f, 9.5f));

        var eye = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" };
        eye.Transform.Position = new(-1, 4.2f, -7);
        eye.Transform.LookAt(new(0.5f, 2.2f, 12));
        var camera = eye.GetComponent<Camera>()!;
        camera.Clear = ClearMode.Sky;
        camera.FieldOfView = 48;
        return camera;
    }

    private static void Plant(Material material)
    {
        Mesh green = Shapes.Make("larch", Tree(mLarch)), gold = Shapes.Make("gold larch", Tree(mGoldLarch));
        Mesh rock = Shapes.Make("rock", Shapes.Turned(6, mRock, (0, -0.3f), (1, -0.2f), (0.85f, 0.5f), (0.3f, 0.9f), (0, 0.95f)));
        var random = new Random(11);
        for (int i = 0; i < 190; i++)
        {
            float x = random.NextSingle() * 80 - 40, z = random.NextSingle() * 75 + 3;
            float turn = random.NextSingle() * 360, size = 0.75f + random.NextSingle() * 0.6f;
            bool isClearing = Vector2.Distance(new(x, z), new(-4.2f, 9.5f)) < 6.5f ||
                Vector2.Distance(new(x, z), new(5.5f, 17)) < 4.5f ||
                Math.Abs(x) < 3 + z * 0.05f && z < 30;
            if (isClearing || x < -6 && z < 9)
                continue;
            Shapes.Place("plant", i % 7 == 0 ? rock : i % 4 == 0 ? gold : green, material, new(x, HeightAt(x, z) - 0.1f, z), turn, size);
        }
    }

    private static float HeightAt(float x, float z)
    {
        float hills = MathF.Sin(x * 0.16f + 0.6f) * MathF.Cos(z * 0.13f) * 1.4f + Math.Max(0, z - 30) * 0.22f + x * x * 0.006f;
        float pond = Vector2.Distance(new(x, z), new(-4.2f, 9.5f));
        return hills - 2.6f * MathF.Exp(-pond * pond / 18) - 0.2f;
    }

    private static Mesh Land()
    {
        const float STEP = 1.6f;
        var triangles = new List<(Vector3, Vector3, Vector3, Color)>();
        for (float z = -12; z < 90; z += STEP)
        {
            for (float x = -60; x < 60; x += STEP)
            {
                Vector3 a = At(x, z), b = At(x, z + STEP), c = At(x + STEP, z + STEP), d = At(x + STEP, z);
                triangles.Add((a, b, c, Ground(a, b, c)));
                triangles.Add((a, c, d, Ground(a, c, d)));
            }
        }
        return Shapes.Smooth(Shapes.Make("land", triangles));

        static Vector3 At(float x, float z) => new(x, HeightAt(x, z), z);

        static Color Ground(Vector3 a, Vector3 b, Vector3 c)
        {
            float dry = MathF.Sin((a.X + b.X) * 0.21f) * MathF.Sin((a.Z + c.Z) * 0.17f) * 0.5f + 0.35f;
            return Color.Lerp(mMeadow, mDryMeadow, dry);
        }
    }

    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> Tree(Color color) =>
    [
        .. Shapes.Turned(5, mTrunk, (0.2f, 0), (0.14f, 1.2f)),
        .. Shapes.Turned(7, color, (0, 0.9f), (1.25f, 0.75f), (0.45f, 2.1f), (0, 2.15f)),
        .. Shapes.Turned(7, Color.Lerp(color, Color.White, 0.08f), (0, 1.9f), (0.95f, 1.8f), (0.3f, 3.1f), (0, 3.15f)),
        .. Shapes.Turned(7, Color.Lerp(color, Color.White, 0.16f), (0, 2.9f), (0.62f, 2.8f), (0, 4.3f)),
    ];

    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> Tower() =>
    [
        .. Shapes.Turned(8, mRock, (2.1f, -1), (1.9f, 0.7f), (1.65f, 0.75f)),
        .. Shapes.Turned(8, mWall, (1.6f, 0.7f), (1.3f, 5), (1.75f, 5.6f), (1.75f, 6.6f), (1.5f, 6.65f)),
        .. Shapes.Turned(8, mRoof, (1.2f, 6.4f), (2.15f, 6.4f), (0.9f, 8.2f), (0, 10.2f)),
        .. Shapes.Turned(4, mTrunk, (0.06f, 10), (0.05f, 12)),
        (new(0, 11.9f, 0), new(1.9f, 11.5f, 0.3f), new(0, 11.1f, 0), mBanner),
        (new(0, 11.9f, 0), new(0, 11.1f, 0), new(1.9f, 11.5f, 0.3f), mBanner),
        .. Shapes.Box(new(0, 1.55f, -1.45f), new(0.85f, 1.7f, 0.4f), mTrunk),
        .. Shapes.Box(new(0, 4, -1.25f), new(0.4f, 0.8f, 0.3f), mTrunk),
    ];

    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> Disc(float radius)
    {
        for (int i = 0; i < 24; i++)
            yield return (Vector3.Zero, At(i + 1), At(i), Color.White);

        Vector3 At(int i) => new(MathF.Cos(i * MathF.Tau / 24) * radius, 0, MathF.Sin(i * MathF.Tau / 24) * radius);
    }

    private static Color Paint(string hex) => Color.TryParse(hex, out Color color) ? color : throw new ArgumentException(hex);
}
