using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Tests.Entities;

public sealed class DebugLinesTests : EntityTest
{
    private const long SOMEBODY = 5;

    [Fact]
    public void The_servers_lines_reach_whom_they_are_about()
    {
        GlobalContext.sceneManager = Scene;
        var player = new WatchedPlayer(Scene);
        Scene.entities = new Registry(player);
        Vector3[] points = [new(1, 2, 3), new(-4.5f, 0, 6)];
        LogHelper.DrawLine(Tell(SOMEBODY, points));
        LogHelper.DrawBox(Tell(SOMEBODY, points[..1]));
        LogHelper.DrawBox(Tell(SOMEBODY + 1, points));
        player.AddLocalDrawLineVert(points[1]);
        player.CleanLocalDrawLine();
        Assert.Equal(["line <1, 2, 3> <-4.5, 0, 6>", "box <1, 2, 3>", "step <-4.5, 0, 6>", "clean"], player.Lines.Told);
    }

    private static SpObject Tell(long id, Vector3[] points)
    {
        SpObject message = ProtoHelper.GetObj(), verts = ProtoHelper.GetObj();
        foreach (Vector3 point in points)
            verts.Append(ProtoHelper.Vector3ToSpObj(point));
        message.Insert("eid", id);
        message.Insert("verts", verts);
        return message;
    }

    private sealed class Registry(BaseEntity only) : IEntityRegistry
    {
        public bool IsExist(long id) => id == SOMEBODY;
        public T? GetObjectById<T>(long id) where T : class => IsExist(id) ? only as T : null;
        public int GetCacheCount() => 0;
    }

    private sealed class WatchedPlayer(SceneManager scene) : PlayerEntity(scene)
    {
        public Notes Lines { get; } = new();

        protected override void InitComponent()
        {
            base.InitComponent();
            AddComponent(Lines);
        }
    }

    private sealed class Notes() : KxComponent(COM_DEBUG_DRAW), IDebugDraw
    {
        public List<string> Told { get; } = [];

        public void SetServerDrawLineData(Vector3[]? verts) => Told.Add($"line {string.Join(' ', verts!)}");
        public void SetDrawBoxData(Vector3[]? verts) => Told.Add($"box {string.Join(' ', verts!)}");
        public void AddLocalDrawLineVert(Vector3 vert) => Told.Add($"step {vert}");
        public void CleanLocalDrawLine() => Told.Add("clean");
        public void DrawBound(Bounds box) { }
    }
}
