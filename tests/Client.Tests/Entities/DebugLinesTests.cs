/*
 * Checks that drawing messages reach the right entity with their points intact. LogHelper receives
 * a message with an entity ID and points, the fake registry resolves the ID to the single player,
 * and the player's recorder component writes each call down as text. The local path is drawn
 * through the player itself, without a message.
 */
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Tests.Entities;

public sealed class DebugLinesTests : EntityTest
{
    private const long PLAYER_ID = 5;

    [Fact]
    public void Lines_from_the_server_are_passed_to_the_entity_with_their_id()
    {
        // LogHelper is given no scene, so the global one has to be set before the first message.
        GlobalContext.sceneManager = Scene;
        var player = new PlayerWithRecorder(Scene);
        Scene.entities = new FakeRegistry(player);
        Vector3 first = new(1, 2, 3);
        Vector3 second = new(-4.5f, 0, 6);

        LogHelper.DrawLine(CreateMessage(PLAYER_ID, first, second));
        LogHelper.DrawBox(CreateMessage(PLAYER_ID, first));
        // There is no such entity.
        LogHelper.DrawBox(CreateMessage(PLAYER_ID + 1, first, second));
        player.AddLocalDrawLineVert(second);
        player.CleanLocalDrawLine();

        // Five calls leave four entries, because ID 6 finds no entity. Comparing the whole list
        // also catches extra or swapped calls.
        Assert.Equal(
            ["server path <1, 2, 3> <-4.5, 0, 6>", "box <1, 2, 3>", "local path <-4.5, 0, 6>", "clear local path"],
            player.Recorder.Calls);
    }

    private static SpObject CreateMessage(long id, params Vector3[] points)
    {
        SpObject verts = ProtoHelper.GetObj();
        foreach (Vector3 point in points)
            verts.Append(ProtoHelper.Vector3ToSpObj(point));
        SpObject message = ProtoHelper.GetObj();
        message.Insert("eid", id);
        message.Insert("verts", verts);
        return message;
    }

    /// <summary>Has a single entity.</summary>
    private sealed class FakeRegistry(BaseEntity entity) : IEntityRegistry
    {
        public bool IsExist(long id) => id == PLAYER_ID;
        /// <summary>
        /// Gives null for an unknown ID, and also if the player isn't a T.
        /// </summary>
        public T? GetObjectById<T>(long id) where T : class => IsExist(id) ? entity as T : null;
        public int GetCacheCount() => 0;
    }

    private sealed class PlayerWithRecorder(SceneManager scene) : PlayerEntity(scene)
    {
        /// <summary>
        /// C# runs this initializer before the base constructor, so the recorder exists even if
        /// InitComponent is called from there.
        /// </summary>
        public LineRecorder Recorder { get; } = new();

        protected override void InitComponent()
        {
            base.InitComponent();
            AddComponent(Recorder);
        }
    }

    /// <summary>Records calls instead of drawing lines.</summary>
    private sealed class LineRecorder() : KxComponent(COM_DEBUG_DRAW), IDebugDraw
    {
        public List<string> Calls { get; } = [];

        public void SetServerDrawLineData(Vector3[]? verts) => Calls.Add($"server path {string.Join(' ', verts!)}");
        public void SetDrawBoxData(Vector3[]? verts) => Calls.Add($"box {string.Join(' ', verts!)}");
        public void AddLocalDrawLineVert(Vector3 vert) => Calls.Add($"local path {vert}");
        public void CleanLocalDrawLine() => Calls.Add("clear local path");
        /// <summary>
        /// Leaves no entry, so the test wouldn't notice a call to it.
        /// </summary>
        public void DrawBound(Bounds box) { }
    }
}
