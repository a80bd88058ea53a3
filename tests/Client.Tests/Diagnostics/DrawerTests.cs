using System.Numerics;
using Engine;

namespace Kestrun.Tests.Diagnostics;

/// <summary>
/// Tests which lines the debug components draw. Each component returns the start and end position of its lines, without
/// drawing them.
/// </summary>
public sealed class DrawerTests : WorldTest
{
    private readonly List<Vector3> mEnds = [];

    [Theory]
    [InlineData(0, 0)]
    [InlineData(1, 0)]
    [InlineData(3, 2)]
    public void A_line_goes_through_all_of_its_points(int pointCount, int segmentCount)
    {
        PolyLineDrawer drawer = CreateDrawer<PolyLineDrawer>();
        List<Vector3> points = [];
        drawer.SetPoints(points);
        for (int i = 0; i < pointCount; i++)
            points.Add(new(i, i * i, 0));

        drawer.AddLines(mEnds);

        var expectedEnds = new List<Vector3>();
        for (int i = 0; i < segmentCount; i++)
            expectedEnds.AddRange([points[i], points[i + 1]]);
        Assert.Equal(expectedEnds, mEnds);
    }

    [Fact]
    public void Several_lines_are_drawn_and_missing_ones_are_ignored()
    {
        SceneLineDrawer drawer = CreateDrawer<SceneLineDrawer>();
        Vector3 a = default, b = new(1, 1, 0), c = new(2, 4, 0);
        drawer.lines = [[a, b, c], null, [], [c, a]];

        drawer.AddLines(mEnds);

        Assert.Equal([a, b, b, c, c, a], mEnds);
    }

    [Fact]
    public void Curves_go_through_their_nodes_and_bend_towards_their_control_points()
    {
        SceneBezierDrawer drawer = CreateDrawer<SceneBezierDrawer>();
        drawer.segments = 10;
        // Each node has a control point before it and one after it. The outermost ones have no effect.
        Vector3 firstNode = new(0, 0, 0), secondNode = new(5, 0, 0), thirdNode = new(9, 0, 0);
        Vector3[] firstCurve = [default, firstNode, new(0, 3, 0), new(5, 3, 0), secondNode];
        Vector3[] secondCurve = [new(5, -3, 0), new(9, -3, 0), thirdNode, default];

        // Two complete nodes are needed for a curve, and here the last control point is missing.
        drawer.points = [.. firstCurve];
        drawer.AddLines(mEnds);
        Assert.Empty(mEnds);

        drawer.points = [.. firstCurve, .. secondCurve];
        drawer.AddLines(mEnds);
        Assert.Equal(2 * drawer.segments, mEnds.Count);
        Assert.Equal(firstNode, mEnds[0]);
        Assert.Equal(secondNode, drawer.GetPoint(0.5f));
        Assert.Equal(thirdNode, mEnds[^1]);

        // In its middle, such a curve has covered three quarters of the distance to its control points.
        const float HEIGHT = 0.75f * 3;
        Assert.Equal(HEIGHT, drawer.GetPoint(0.25f).Y, 4);
        Assert.Equal(-HEIGHT, drawer.GetPoint(0.75f).Y, 4);
    }

    [Fact]
    public void Every_fifth_line_of_the_grid_is_a_main_line()
    {
        // By default, the grid extends 10 metres to each side, with a line at each metre.
        SceneGridDrawer grid = CreateDrawer<SceneGridDrawer>();

        grid.AddLines(isMain: true, mEnds);
        Vector3[][] mainLines = [.. mEnds.Chunk(2)];
        Assert.Equal([-10, -5, 0, 5, 10], mainLines.Where(line => line[0].Z == line[1].Z).Select(line => line[0].Z));
        Assert.Equal([-10, -5, 0, 5, 10], mainLines.Where(line => line[0].X == line[1].X).Select(line => line[0].X));

        // There are 21 lines in each of the two directions, and each line has two ends.
        grid.AddLines(isMain: false, mEnds);
        Assert.Equal(21 * 2 * 2, mEnds.Count);
    }

    [Fact]
    public void The_grid_is_at_the_origin_or_at_its_object()
    {
        const float OBJECT_X = 100;
        // The number of lines on each side of the middle one. Without a setting, they are 1 metre apart.
        const int LINES = 10;
        SceneGridDrawer grid = CreateDrawer<SceneGridDrawer>();
        grid.Transform.Position = new(OBJECT_X, 0, 0);
        grid.AddLines(isMain: true, mEnds);
        Assert.Equal(-LINES, mEnds.Min(end => end.X));
        Assert.Equal(LINES, mEnds.Max(end => end.X));

        mEnds.Clear();
        grid.space = SceneGridDrawer.Space.Self;
        grid.interval = 2;
        grid.AddLines(isMain: true, mEnds);
        Assert.Equal(OBJECT_X - LINES * grid.interval, mEnds.Min(end => end.X));
        Assert.Equal(OBJECT_X + LINES * grid.interval, mEnds.Max(end => end.X));
    }

    [Fact]
    public void The_twelve_edges_of_a_box_collider_are_drawn()
    {
        // The shader for lines isn't loaded in this test.
        ExpectErrors("Lines can't be drawn");
        BoxColliderDrawer drawerWithoutCollider = CreateDrawer<BoxColliderDrawer>();
        BoxColliderDrawer drawer = CreateDrawer<BoxColliderDrawer>();
        BoxCollider box = drawer.SceneObject.AddComponent<BoxCollider>();
        box.Center = new(0, 1, 0);
        box.Size = new(2, 4, 6);
        drawer.Transform.Position = new(10, 0, 0);
        drawer.Transform.EulerAngles = new(0, 90, 0);
        Step();

        drawerWithoutCollider.AddLines(mEnds);
        Assert.Empty(mEnds);

        drawer.AddLines(mEnds);
        Vector3[][] edges = [.. mEnds.Chunk(2)];
        IEnumerable<Vector3> edgeCenters = edges.Select(edge => (edge[0] + edge[1]) / 2);
        Assert.Equal(12, edgeCenters.Distinct().Count());
        IEnumerable<int> edgeLengths = edges.Select(edge => (int)MathF.Round(Vector3.Distance(edge[0], edge[1])));
        Assert.Equal([2, 4, 6], edgeLengths.Distinct().Order());

        // Each end is a corner of the box.
        foreach (Vector3 end in mEnds)
        {
            Vector3 distanceFromCenter = Vector3.Abs(end - box.Bounds.Center);
            Assert.Equal(0, Vector3.Distance(box.Bounds.Extents, distanceFromCenter), 3);
        }
    }

    private static T CreateDrawer<T>() where T : Component => new SceneObject(typeof(T).Name).AddComponent<T>();
}
