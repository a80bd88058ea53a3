using System.Numerics;
using Engine;
using Kestrun.Game;
using Kestrun.Tests.Assets;
using Kestrun.Tests.Packer;
using Newtonsoft.Json;

namespace Kestrun.Tests;

/// <summary>A wide land with a tree every sixteen metres, one in each chunk.</summary>
public sealed class StreamingTests : PackedTest
{
    private const int LAND = 1001;
    private const int CHUNK = 16;

    private readonly Dictionary<string, object> mList = [];
    private Transform mCamera = null!;
    private SceneManager mScene = null!;

    private static PerformManager Governor => GlobalContext.performManager;

    private static Transform Map => SceneObject.Find("map")!.Transform;

    private static string[] Shown => [.. Enumerable.Range(0, Map.ChildCount).Select(i => Map.GetChild(i).SceneObject)
        .Where(thing => thing.ActiveSelf && thing.Name is not ("mid" or "high")).Select(thing => thing.Name)];

    [Fact]
    public void Things_come_where_the_camera_looks_and_are_kept_when_it_looks_elsewhere()
    {
        Plant(-5, 5);
        Begin();
        Step();
        // Five in a frame, those in the middle first.
        Assert.Equal(["0,0", "-1,-1", "0,-1", "1,-1", "-1,0"], Shown);
        Step(4);
        Assert.Equal(25, Shown.Length);
        SceneObject tree = SceneObject.Find("map/2,0")!;
        Assert.Equal(new Vector3(2.5f * CHUNK, 0, CHUNK / 2), tree.Transform.Position);

        Look(1, 1);
        Step(10);
        Assert.Equal(25, Shown.Length);
        Assert.DoesNotContain("-2,0", Shown);
        Assert.Contains("3,3", Shown);
        Look(4, 0);
        Step(10);
        Look(0, 0);
        Step(10);
        Assert.Equal(25, Shown.Length);
        Assert.True(tree == SceneObject.Find("map/2,0") && tree.ActiveSelf);
    }

    /// <summary>The player sees the land only when it is complete, and on a slow machine that would take long.</summary>
    [Fact]
    public void Who_arrives_finds_everything_there_however_slow_the_game_is()
    {
        Plant(-2, 2);
        Begin();
        Assert.False(mScene.IsComplete());
        Step(6, 1);
        Assert.Equal(25, Shown.Length);
        Assert.True(mScene.IsComplete());
    }

    /// <summary>What he has left behind by then keeps nobody waiting that he sees.</summary>
    [Fact]
    public void Who_runs_far_while_the_game_is_slow_sees_what_is_before_him_first()
    {
        Plant(-5, 25);
        Begin();
        Step(40);
        for (int x = 0; x < 20; x++)
        {
            Look(x, 0);
            Step(1, 1);
        }
        Step(10);
        Assert.Equal(25, Shown.Length);
        Assert.Contains("21,0", Shown);
    }

    /// <summary>As after a reconnect, when the scene still stands.</summary>
    [Fact]
    public void A_list_that_is_read_again_finds_what_stands_already()
    {
        Plant(-2, 2);
        Begin();
        Step(10);
        for (int i = 0; i < 2; i++)
        {
            Reconnect();
            Step(10);
            Assert.Equal(25, Shown.Length);
        }
    }

    /// <summary>The server has carried him off meanwhile, or he sees less far in another quality.</summary>
    [Fact]
    public void Nothing_stays_where_nobody_looks_any_more()
    {
        Plant(-2, 12);
        Begin();
        Step(10);
        Look(10, 10);
        Reconnect();
        Step(10);
        Assert.Equal(25, Shown.Length);

        mScene.SetChunkLoadParams(null, 0, 1);
        Governor.SetQuality(PerformManager.HIGH);
        Assert.Equal(9, Shown.Length);
    }

    private void Reconnect()
    {
        mScene.ReconnectClearData();
        mScene.LoadSceneConfig();
        mScene.ReconnectInitData();
        mScene.DoChangeBefore();
        mScene.DoChangeAfter();
    }

    [Fact]
    public void However_far_somebody_wants_to_look_or_stands_the_game_goes_on()
    {
        Plant(-5, 5);
        Begin();
        mScene.SetChunkLoadParams(null, 0, int.MaxValue);
        Step(30);
        Assert.Equal(121, Shown.Length);
        Look(-int.MaxValue, int.MaxValue);
        Step(2);
        Assert.Empty(Shown);
        Look(0, 0);
        Step(30);
        Assert.Equal(121, Shown.Length);
    }

    [Fact]
    public void Things_without_a_template_keep_nobody_waiting()
    {
        for (int i = 0; i < 8; i++)
            Add($"missing{i}", 0, 0, $"Land/missing{i}.prefab");
        // Whoever wrote the list may have had another system.
        Add("tree", 0, 0, @"Land\tree.prefab");
        Begin();
        Until(() => Shown is ["tree"], "the tree");
        Step(10);
    }

    [Fact]
    public void A_finer_picture_brings_further_things()
    {
        foreach (string path in new[] { "low", "mid/bush", "high/flower" })
            Add(path, 0, 0);
        Governor.OrNull()?.SetSetting(Setting.QUALITY_TYPE, PerformManager.LOW);
        Begin();
        Governor.SetQuality(PerformManager.LOW);
        Step(5);
        Assert.NotNull(SceneObject.Find("map/low"));
        Assert.Null(SceneObject.Find("map/mid/bush"));
        Governor.SetQuality(PerformManager.MID);
        Step(5);
        Assert.NotNull(SceneObject.Find("map/mid/bush"));
        Assert.Null(SceneObject.Find("map/high/flower"));
    }

    private void Plant(int from, int to)
    {
        for (int x = from; x <= to; x++)
            for (int z = from; z <= to; z++)
                Add($"{x},{z}", x, z);
    }

    private void Add(string name, int x, int z, string prefab = "Land/tree.prefab")
    {
        float[] middle = [(x + 0.5f) * CHUNK, 0, (z + 0.5f) * CHUNK];
        mList.Add("map/" + name, new
        {
            prefab,
            pos = middle,
            rot = new float[3],
            scale = new float[] { 1, 1, 1 },
            boundsPos = middle,
            boundsSize = new float[] { 2, 4, 2 },
        });
    }

    /// <summary>Opens the land with what was added, and a camera above its middle.</summary>
    private void Begin()
    {
        WriteContent("resources/Land/tree.prefab", "{}");
        WriteContent("resources/Config/scene/land.txt", JsonConvert.SerializeObject(mList));
        WriteContent("resources/Config/config.txt", "{}");
        WriteContent("resources/Land/floor.glb", Floor.Make(5));
        WriteContent("resources/Land/land.navmesh", """{ "ground": ["floor.glb"] }""");
        WriteContent("scene/land.scene", """
            { "navMesh": "Land/land.navmesh",
              "children": [ { "name": "MainCamera" }, { "name": "UICamera" },
                            { "name": "ground", "layer": "GroundNormal",
                              "components": [ { "type": "MeshCollider", "mesh": "Land/floor.glb" } ] },
                            { "name": "map", "children": [ { "name": "mid" }, { "name": "high" } ] } ] }
            """);
        WriteContent("tables/scene.json", """
            { "1": { "sceneName": "land", "scenePath": "Assets/Scene/land.scene", "enableChunkLoad": true } }
            """);
        WriteContent("tables/world.json", $$"""
            { "{{LAND}}": { "id": {{LAND}}, "sceneId": 1, "spawnPos": [[0, 0, 0]], "revivePos": [[0, 0, 0]], "cameraParameter": [0, 14] } }
            """);
        WriteContent($"resources/Config/distribute/{LAND}.txt", "{}");
        PublishAndStart();
        string[] bundles =
            ["resources_config", "resources_config_scene", "resources_config_stream", "scene_land", "resources_land"];
        foreach (string bundle in bundles)
            RunToEnd(Bundles.LoadGameAB(bundle, false, true, true));
        RunToEnd(StreamManager.Instance.DoLoad());
        RunToEnd(StreamManager.Instance.ReLoad());
        Assert.NotNull(Bundles.LoadResource<Template>("Land/tree.prefab", true, 0, true));
        Scenes.Load("land");
        Step();

        GlobalConstant.IS_NETWORK = false;
        mScene = new SceneObject("hub").AddComponent<SceneManager>();
        GlobalContext.protoManager = ProtoManager.Instance;
        mScene.DoLoad();
        Assert.True(mScene.UpdateLevelData(LAND, 0));
        mScene.LoadSceneConfig();
        mCamera = new SceneObject("eye", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        Look(0, 0);
        mScene.SetChunkLoadParams(mCamera, 1, 2);
        mScene.DoChangeAfter();
    }

    private void Look(int x, int z) => mCamera.Position = new Vector3((x + 0.5f) * CHUNK, 5, (z + 0.5f) * CHUNK);
}
