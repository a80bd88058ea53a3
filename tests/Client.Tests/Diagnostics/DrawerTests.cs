using System.Numerics;
using Engine;

namespace Kestrun.Tests.Diagnostics;

/// <summary>Which lines the drawers draw, without drawing them.</summary>
public sealed class DrawerTests : WorldTest
{
    private readonly List<Vector3> mEnds = [];

    [Theory]
    [InlineData(0, 0)]
    [InlineData(1, 0)]
    [InlineData(3, 2)]
    public void A_line_goes_through_all_points_of_its_list(int points, int lines)
    {
        PolyLineDrawer drawer = Make<PolyLineDrawer>();
        List<Vector3> list = [];
        drawer.SetPoints(list);
        for (int i = 0; i < points; i++)
            list.Add(new(i, i * i, 0));
        drawer.AddLines(mEnds);
        Assert.Equal(Enumerable.Range(0, lines).SelectMany(i => new[] { list[i], list[i + 1] }), mEnds);

        mEnds.Clear();
        SceneLineDrawer several = Make<SceneLineDrawer>();
        several.lines = [list, null, [], list];
        several.AddLines(mEnds);
        Assert.Equal(lines * 4, mEnds.Count);
    }

    [Fact]
    public void Curves_meet_in_their_nodes_and_leave_towards_the_handles()
    {
        SceneBezierDrawer drawer = Make<SceneBezierDrawer>();
        drawer.segments = 10;
        drawer.points = [default, new(0, 0, 0), new(0, 3, 0), new(5, 3, 0), new(5, 0, 0)];
        drawer.AddLines(mEnds);
        Assert.Empty(mEnds);
        drawer.points =
            [default, new(0, 0, 0), new(0, 3, 0), new(5, 3, 0), new(5, 0, 0), new(5, -3, 0), new(9, -3, 0), new(9, 0, 0), default];
        drawer.AddLines(mEnds);
        Assert.Equal((20, new(0, 0, 0), new(5, 0, 0), new(9, 0, 0)), (mEnds.Count, mEnds[0], drawer.GetPoint(0.5f), mEnds[^1]));
        Assert.Equal(2.25f, drawer.GetPoint(0.25f).Y, 4);
        Assert.Equal(-2.25f, drawer.GetPoint(0.75f).Y, 4);
    }

    [Fact]
    public void Every_fifth_line_of_the_grid_is_a_main_one()
    {
        SceneGridDrawer grid = Make<SceneGridDrawer>();
        grid.Transform.Position = new(100, 0, 0);
        grid.AddLines(isMain: true, mEnds);
        // Lines along x are told from those along z by their ends.
        Assert.Equal([-10, -5, 0, 5, 10], mEnds.Chunk(2).Where(line => line[0].Z == line[1].Z).Select(line => line[0].Z));
        Assert.Equal([-10, -5, 0, 5, 10], mEnds.Chunk(2).Where(line => line[0].X == line[1].X).Select(line => line[0].X));
        grid.AddLines(isMain: false, mEnds);
        Assert.Equal(21 * 2 * 2, mEnds.Count);

        mEnds.Clear();
        (grid.space, grid.interval) = (SceneGridDrawer.Space.Self, 2);
        grid.AddLines(isMain: true, mEnds);
        Assert.Equal((80f, 120f), (mEnds.Min(end => end.X), mEnds.Max(end => end.X)));
    }

    [Fact]
    public void A_box_has_twelve_edges_where_one_can_hit_it()
    {
        // Nobody has loaded what lines are drawn with.
        ExpectErrors("Lines can't be drawn");
        BoxColliderDrawer bare = Make<BoxColliderDrawer>(), drawer = Make<BoxColliderDrawer>();
        BoxCollider box = drawer.SceneObject.AddComponent<BoxCollider>();
        (box.Center, box.Size) = (new(0, 1, 0), new(2, 4, 6));
        (drawer.Transform.Position, drawer.Transform.EulerAngles) = (new(10, 0, 0), new(0, 90, 0));
        Step();
        bare.AddLines(mEnds);
        Assert.Empty(mEnds);
        drawer.AddLines(mEnds);
        Assert.Equal(12, mEnds.Chunk(2).Select(line => (line[0] + line[1]) / 2).Distinct().Count());
        Assert.Equal([2, 4, 6], mEnds.Chunk(2).Select(line => (int)MathF.Round(Vector3.Distance(line[0], line[1]))).Distinct().Order());
        foreach (Vector3 end in mEnds)
            Assert.Equal(0, Vector3.Distance(box.Bounds.Extents, Vector3.Abs(end - box.Bounds.Center)), 3);
    }

    private static T Make<T>() where T : Component => new SceneObject(typeof(T).Name).AddComponent<T>();
}
