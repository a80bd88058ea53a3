/*
 * Builds a scene in code from fixed numbers, so that its pictures can be compared with stored
 * ones. Build sets the global fog and ambient light, then adds the sun, the land, the plants and
 * rocks, the tower, the pond and the camera. GetHeight defines the ground: the land's vertices,
 * the plants and the tower take their heights from it, while the pond lies at a fixed height. The
 * tree, tower and disc methods return triangles around their own origin, which Shapes turns into
 * meshes and places.
 */
namespace Engine.Tests.Graphics;

/// <summary>A small scene with meadows, trees, a watch tower, a pond and fog.</summary>
internal static class Valley
{
    /// <summary>
    /// The second component is the z coordinate on the ground, although the vector calls it Y.
    /// </summary>
    private static readonly Vector2 mTowerPosition = new(5.5f, 17), mPondPosition = new(-4.2f, 9.5f);

    private static readonly Color mMeadow = ParseColor("6FA04E"), mDryMeadow = ParseColor("A9AE5C"), mRock = ParseColor("8E8C94"),
        mLarch = ParseColor("4E8056"), mGoldLarch = ParseColor("D09A45"), mTrunk = ParseColor("6B4A3A"),
        mWall = ParseColor("E8D8B8"), mRoof = ParseColor("C4623F"), mBanner = ParseColor("D64545");

    /// <summary>Creates all objects of the scene, and returns the main camera.</summary>
    public static Camera Build()
    {
        Engine.Graphics.Fog = true;
        Engine.Graphics.FogColor = ParseColor("DCE4DC");
        Engine.Graphics.FogStart = 16;
        Engine.Graphics.FogEnd = 105;
        Engine.Graphics.Ambient = ParseColor("7C83A0");

        var sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        sun.Transform.EulerAngles = new(38, 118, 0);
        sun.Color = ParseColor("FFE2B0");
        sun.Intensity = 0.68f;
        sun.Shadows = true;

        var material = new Material(Shader.Find("Engine/Lit"));
        Shapes.AddObject("land", CreateLand(), material);
        AddPlantsAndRocks(material);
        float towerHeight = GetHeight(mTowerPosition.X, mTowerPosition.Y);
        Mesh tower = Shapes.CreateMesh("tower", CreateTower());
        // The eight corners of the tower's rings are 45 degrees apart. Half of that turns flat
        // sides, not corners, towards the x and z axes.
        Shapes.AddObject("tower", tower, material, new(mTowerPosition.X, towerHeight, mTowerPosition.Y), angle: 22.5f);

        var water = new Material(Shader.Find("Engine/Transparent")) { Color = ParseColor("5FA8C8") with { A = 0.62f } };
        Mesh pond = Shapes.CreateMesh("pond", CreateDisc(radius: 6.2f));
        // The ground is at about -2.73 in the middle of the pond, so the water is almost 1.6 deep
        // there. At the rim of the disc the ground is higher than the water, about -0.12 at (2,
        // 9.5), so it hides the round edge and forms the shore.
        Shapes.AddObject("pond", pond, water, new(mPondPosition.X, -1.15f, mPondPosition.Y));

        var camera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.GetComponent<Camera>()!;
        camera.Transform.Position = new(-1, 4.2f, -7);
        camera.Transform.LookAt(new(0.5f, 2.2f, 12));
        camera.Clear = ClearMode.Sky;
        camera.FieldOfView = 48;
        return camera;
    }

    private static void AddPlantsAndRocks(Material material)
    {
        Mesh larch = Shapes.CreateMesh("larch", CreateTree(mLarch)), goldLarch = Shapes.CreateMesh("gold larch", CreateTree(mGoldLarch));
        Mesh rock = Shapes.CreateMesh("rock", Shapes.CreateTurnedShape(
            6, mRock, (0, -0.3f), (1, -0.2f), (0.85f, 0.5f), (0.3f, 0.9f), (0, 0.95f)));
        // The seed is fixed, so that the scene is always the same.
        var random = new Random(11);
        for (int i = 0; i < 190; i++)
        {
            // All four random numbers are drawn before a place can be skipped, so changing the
            // free areas doesn't move the plants that come later. x lies between -40 and 40, z
            // between 3 and 78.
            float x = random.NextSingle() * 80 - 40, z = random.NextSingle() * 75 + 3;
            float angle = random.NextSingle() * 360, size = 0.75f + random.NextSingle() * 0.6f;
            bool isInPond = Vector2.Distance(new(x, z), mPondPosition) < 6.5f;
            bool isInTower = Vector2.Distance(new(x, z), mTowerPosition) < 4.5f;
            // && binds more tightly than ||. This keeps free a lane that widens with the distance,
            // 4 units to each side at z = 20, and also the area to the left near the camera.
            bool isBeforeCamera = Math.Abs(x) < 3 + z * 0.05f && z < 30 || x < -6 && z < 9;
            if (isInPond || isInTower || isBeforeCamera)
                continue;

            Mesh mesh = larch;
            // The order matters for numbers divisible by both: 28 becomes a rock, 8 a gold larch
            // and 9 a green one.
            if (i % 7 == 0)
                mesh = rock;
            else if (i % 4 == 0)
                mesh = goldLarch;
            // Each plant is sunk by 0.1, so that its base doesn't float where the ground slopes.
            Shapes.AddObject("plant", mesh, material, new(x, GetHeight(x, z) - 0.1f, z), angle, size);
        }
    }

    /// <summary>Returns the height of the ground at a position.</summary>
    private static float GetHeight(float x, float z)
    {
        // Waves of up to 1.4 are added to a slope that begins at z = 30 and to a parabola that
        // raises both sides of the valley, by 9.6 at x = 40.
        float hills = MathF.Sin(x * 0.16f + 0.6f) * MathF.Cos(z * 0.13f) * 1.4f + Math.Max(0, z - 30) * 0.22f + x * x * 0.006f;
        float pondDistance = Vector2.Distance(new(x, z), mPondPosition);
        // The hollow for the pond is 2.6 deep at its centre and fades smoothly, to about 0.31 at a
        // distance of 6.2.
        return hills - 2.6f * MathF.Exp(-pondDistance * pondDistance / 18) - 0.2f;
    }

    private static Mesh CreateLand()
    {
        const float STEP = 1.6f;
        var triangles = new List<(Vector3, Vector3, Vector3, Color)>();
        for (float z = -12; z < 90; z += STEP)
        {
            for (float x = -60; x < 60; x += STEP)
            {
                // Neighbouring cells calculate a shared corner with the same additions. The
                // positions are thus exactly equal, which SmoothNormals needs to find vertices
                // that belong together.
                Vector3 a = GetPosition(x, z), b = GetPosition(x, z + STEP);
                Vector3 c = GetPosition(x + STEP, z + STEP), d = GetPosition(x + STEP, z);
                triangles.Add((a, b, c, GetColor(a, b, c)));
                triangles.Add((a, c, d, GetColor(a, c, d)));
            }
        }
        Mesh land = Shapes.CreateMesh("land", triangles);
        // The triangles share no vertices, so this smooths the light while each triangle keeps its
        // own colour.
        Shapes.SmoothNormals(land);
        return land;

        static Vector3 GetPosition(float x, float z) => new(x, GetHeight(x, z), z);

        static Color GetColor(Vector3 a, Vector3 b, Vector3 c)
        {
            // The waves reach from -0.5 to 0.5, so the share of dry meadow lies between -0.15 and
            // 0.85.
            float dry = MathF.Sin((a.X + b.X) * 0.21f) * MathF.Sin((a.Z + c.Z) * 0.17f) * 0.5f + 0.35f;
            return Color.Lerp(mMeadow, mDryMeadow, dry);
        }
    }

    /// <summary>
    /// A ring with radius 0 closes a shape in a point. Each tier of the crown begins below the tip
    /// of the previous one, so no gap shows, and is mixed with more white.
    /// </summary>
    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> CreateTree(Color color) =>
    [
        .. Shapes.CreateTurnedShape(5, mTrunk, (0.2f, 0), (0.14f, 1.2f)),
        .. Shapes.CreateTurnedShape(7, color, (0, 0.9f), (1.25f, 0.75f), (0.45f, 2.1f), (0, 2.15f)),
        .. Shapes.CreateTurnedShape(7, Color.Lerp(color, Color.White, 0.08f), (0, 1.9f), (0.95f, 1.8f), (0.3f, 3.1f), (0, 3.15f)),
        .. Shapes.CreateTurnedShape(7, Color.Lerp(color, Color.White, 0.16f), (0, 2.9f), (0.62f, 2.8f), (0, 4.3f)),
    ];

    /// <summary>
    /// The base starts 1 below the origin, so that it reaches into sloping ground. The banner is
    /// listed twice with two corners swapped, because a triangle faces only one way.
    /// </summary>
    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> CreateTower() =>
    [
        .. Shapes.CreateTurnedShape(8, mRock, (2.1f, -1), (1.9f, 0.7f), (1.65f, 0.75f)),
        .. Shapes.CreateTurnedShape(8, mWall, (1.6f, 0.7f), (1.3f, 5), (1.75f, 5.6f), (1.75f, 6.6f), (1.5f, 6.65f)),
        .. Shapes.CreateTurnedShape(8, mRoof, (1.2f, 6.4f), (2.15f, 6.4f), (0.9f, 8.2f), (0, 10.2f)),
        .. Shapes.CreateTurnedShape(4, mTrunk, (0.06f, 10), (0.05f, 12)),
        (new(0, 11.9f, 0), new(1.9f, 11.5f, 0.3f), new(0, 11.1f, 0), mBanner),
        (new(0, 11.9f, 0), new(0, 11.1f, 0), new(1.9f, 11.5f, 0.3f), mBanner),
        .. Shapes.CreateBox(new(0, 1.55f, -1.45f), new(0.85f, 1.7f, 0.4f), mTrunk),
        .. Shapes.CreateBox(new(0, 4, -1.25f), new(0.4f, 0.8f, 0.3f), mTrunk),
    ];

    private static IEnumerable<(Vector3, Vector3, Vector3, Color)> CreateDisc(float radius)
    {
        const int SIDES = 24;
        // Corner i + 1 comes before corner i so that the disc faces upwards.
        for (int i = 0; i < SIDES; i++)
            yield return (Vector3.Zero, GetCorner(i + 1), GetCorner(i), Color.White);

        Vector3 GetCorner(int i) => new(MathF.Cos(i * MathF.Tau / SIDES) * radius, 0, MathF.Sin(i * MathF.Tau / SIDES) * radius);
    }

    /// <summary>
    /// A mistyped colour throws here instead of silently changing the picture.
    /// </summary>
    private static Color ParseColor(string hex) => Color.TryParse(hex, out Color color) ? color : throw new ArgumentException(hex);
}
