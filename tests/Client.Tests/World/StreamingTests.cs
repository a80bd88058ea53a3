using System.Numerics;
using Engine;
using Kestrun.Game;
using Kestrun.Tests.Assets;
using Kestrun.Tests.Packer;
using Newtonsoft.Json;

namespace Kestrun.Tests;

/// <summary>
/// Streamed objects: they are loaded when the camera comes near them. The tests have a large level, divided into square
/// chunks, with a tree in each chunk. Trees have the numbers of their chunk as their name, for example "2,0".
/// </summary>
public sealed class StreamingTests : PackedTest
{
    private const int LEVEL = 1001;
    /// <summary>The side length of a chunk, in metres.</summary>
    private const int CHUNK = 16;
    /// <summary>The number of trees that are shown: those of the camera's chunk and of two more in each direction.</summary>
    private const int SHOWN_TREES = 5 * 5;

    /// <summary>The list of the level's streamed objects, as it is written into the file.</summary>
    private readonly Dictionary<string, object> mObjects = [];
    private Transform mCamera = null!;
    private SceneManager mScene = null!;

    private static PerformManager Performance => GlobalContext.performManager;

    /// <summary>The parent of all streamed objects.</summary>
    private static Transform Map => SceneObject.Find("map")!.Transform;

    /// <summary>Returns the names of the objects that are shown, in the order in which they were loaded.</summary>
    private static string[] GetShownObjects() =>
    [
        .. Enumerable.Range(0, Map.ChildCount).Select(i => Map.GetChild(i).SceneObject)
            .Where(child => child.ActiveSelf && child.Name is not ("mid" or "high")).Select(child => child.Name),
    ];

    [Fact]
    public void Objects_near_the_camera_are_loaded_a_few_in_each_frame()
    {
        AddTrees(-5, 5);
        OpenLevel();

        Step();
        // Five objects are loaded in each frame, those near the camera first.
        Assert.Equal(["0,0", "-1,-1", "0,-1", "1,-1", "-1,0"], GetShownObjects());

        Step(4);
        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        Assert.Equal(new Vector3(2.5f * CHUNK, 0, CHUNK / 2), SceneObject.Find("map/2,0")!.Transform.Position);
    }

    [Fact]
    public void Objects_that_the_camera_leaves_are_hidden_and_used_again_later()
    {
        AddTrees(-5, 5);
        OpenLevel();
        Step(5);
        SceneObject tree = SceneObject.Find("map/2,0")!;

        // The camera sees the chunks from -1 to 3 now, in both directions.
        MoveCamera(1, 1);
        Step(10);
        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        Assert.DoesNotContain("-2,0", GetShownObjects());
        Assert.Contains("3,3", GetShownObjects());

        MoveCamera(4, 0);
        Step(10);
        MoveCamera(0, 0);
        Step(10);
        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        Assert.True(tree == SceneObject.Find("map/2,0"));
        Assert.True(tree.ActiveSelf);
    }

    /// <summary>
    /// The loading screen ends only when all objects are there. If a slow game loaded few objects in each frame, that would
    /// take very long.
    /// </summary>
    [Fact]
    public void A_scene_is_complete_after_a_few_frames_even_if_the_game_is_slow()
    {
        AddTrees(-2, 2);
        OpenLevel();
        Assert.False(mScene.IsComplete());

        Step(6, 1);

        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        Assert.True(mScene.IsComplete());
    }

    [Fact]
    public void Objects_that_the_camera_has_passed_do_not_delay_those_in_front_of_it()
    {
        AddTrees(-5, 25);
        OpenLevel();
        Step(40);

        // The hero runs fast while the game is slow. Slow frames load no objects, except at the beginning of a scene.
        for (int x = 0; x < 20; x++)
        {
            MoveCamera(x, 0);
            Step(1, 1);
        }
        // At 5 objects in each frame, this is enough for the trees around the camera, but not for all that it has passed.
        Step(10);

        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        Assert.Contains("21,0", GetShownObjects());
    }

    [Fact]
    public void After_a_reconnect_no_object_is_loaded_twice()
    {
        AddTrees(-2, 2);
        OpenLevel();
        Step(10);

        for (int i = 0; i < 2; i++)
        {
            Reconnect();
            Step(10);
            Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
        }
    }

    [Fact]
    public void After_a_reconnect_far_from_the_last_position_the_old_objects_are_hidden()
    {
        // The camera starts in chunk 0,0 and reconnects in chunk 10,10. It sees two chunks in each direction, so none of
        // the first trees can be seen from there.
        AddTrees(-2, 12);
        OpenLevel();
        Step(10);
        string[] firstTrees = GetShownObjects();

        MoveCamera(10, 10);
        Reconnect();
        Step(10);

        Assert.Empty(GetShownObjects().Intersect(firstTrees));
        Assert.Equal(SHOWN_TREES, GetShownObjects().Length);
    }

    [Fact]
    public void A_shorter_view_distance_hides_distant_objects_at_once()
    {
        AddTrees(-2, 2);
        OpenLevel();
        Step(10);

        // Show one chunk in each direction, so 3 * 3 chunks with one tree each. The other two arguments change nothing. The new
        // range is used when the quality changes.
        mScene.SetChunkLoadParams(cameraTransform: null, viewDist: 0, loadRange: 1);
        Performance.SetQuality(PerformManager.HIGH);

        Assert.Equal(3 * 3, GetShownObjects().Length);
    }

    /// <summary>Does what the client does after a reconnect, while the scene stays loaded.</summary>
    private void Reconnect()
    {
        mScene.ReconnectClearData();
        mScene.LoadSceneConfig();
        mScene.ReconnectInitData();
        mScene.DoChangeBefore();
        mScene.DoChangeAfter();
    }

    [Fact]
    public void Extreme_view_distances_and_camera_positions_are_handled()
    {
        const int ALL_TREES = 11 * 11;
        AddTrees(-5, 5);
        OpenLevel();

        // The load range is the number of chunks in each direction. The other two arguments change nothing.
        mScene.SetChunkLoadParams(cameraTransform: null, viewDist: 0, loadRange: int.MaxValue);
        Step(30);
        Assert.Equal(ALL_TREES, GetShownObjects().Length);

        MoveCamera(-int.MaxValue, int.MaxValue);
        Step(2);
        Assert.Empty(GetShownObjects());

        MoveCamera(0, 0);
        Step(30);
        Assert.Equal(ALL_TREES, GetShownObjects().Length);
    }

    [Fact]
    public void Objects_whose_file_is_missing_do_not_delay_the_others()
    {
        // More than the five objects that are loaded in each frame.
        const int MISSING = 8;
        for (int i = 0; i < MISSING; i++)
            AddObject($"missing{i}", 0, 0, $"Land/missing{i}.prefab");
        // Paths in the list may have backslashes, because it may come from another system.
        AddObject("tree", 0, 0, @"Land\tree.prefab");
        OpenLevel();

        Until(() => GetShownObjects() is ["tree"], "the tree");

        // The missing objects cause no error in the next frames.
        Step(10);
        Assert.Equal(["tree"], GetShownObjects());
    }

    [Fact]
    public void Some_objects_are_loaded_only_with_a_higher_quality()
    {
        AddObject("low", 0, 0);
        AddObject("mid/bush", 0, 0);
        AddObject("high/flower", 0, 0);
        OpenLevel();

        Performance.SetQuality(PerformManager.LOW);
        Step(5);
        Assert.NotNull(SceneObject.Find("map/low"));
        Assert.Null(SceneObject.Find("map/mid/bush"));

        Performance.SetQuality(PerformManager.MID);
        Step(5);
        Assert.NotNull(SceneObject.Find("map/mid/bush"));
        Assert.Null(SceneObject.Find("map/high/flower"));
    }

    /// <summary>Adds a tree to each chunk of a square.</summary>
    /// <param name="first">The number of the first chunk, in both directions.</param>
    /// <param name="last">The number of the last chunk, in both directions.</param>
    private void AddTrees(int first, int last)
    {
        for (int x = first; x <= last; x++)
        {
            for (int z = first; z <= last; z++)
                AddObject($"{x},{z}", x, z);
        }
    }

    /// <summary>Adds an object to the middle of a chunk.</summary>
    private void AddObject(string name, int x, int z, string prefab = "Land/tree.prefab")
    {
        float[] middle = [(x + 0.5f) * CHUNK, 0, (z + 0.5f) * CHUNK];
        mObjects.Add("map/" + name, new
        {
            prefab,
            pos = middle,
            rot = new float[3],
            scale = new float[] { 1, 1, 1 },
            boundsPos = middle,
            boundsSize = new float[] { 2, 4, 2 },
        });
    }

    /// <summary>Opens the level with the objects that were added. The camera is in the middle of the chunk 0,0.</summary>
    private void OpenLevel()
    {
        WriteContent("resources/Land/tree.prefab", "{}");
        WriteContent("resources/Config/scene/land.txt", JsonConvert.SerializeObject(mObjects));
        WriteContent("resources/Config/config.txt", "{}");
        WriteContent("resources/Land/floor.glb", GroundModel.CreateSquare(halfSize: 5));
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
            {
              "{{LEVEL}}": { "id": {{LEVEL}}, "sceneId": 1, "spawnPos": [[0, 0, 0]], "revivePos": [[0, 0, 0]],
                             "cameraParameter": [0, 14] }
            }
            """);
        WriteContent($"resources/Config/distribute/{LEVEL}.txt", "{}");
        PublishAndStart();
        string[] bundles =
            ["resources_config", "resources_config_scene", "resources_config_stream", "scene_land", "resources_land"];
        foreach (string bundle in bundles)
            RunToEnd(Bundles.LoadGameAB(bundle, isDependency: false, isSync: true, isLoadDependencyAB: true));
        RunToEnd(StreamManager.Instance.DoLoad());
        RunToEnd(StreamManager.Instance.ReLoad());
        Assert.NotNull(Bundles.LoadResource<Template>("Land/tree.prefab", bNeedCache: true, notifyData: 0, isSync: true));
        Scenes.Load("land");
        Step();

        GlobalConstant.IS_NETWORK = false;
        mScene = new SceneObject("sceneManager").AddComponent<SceneManager>();
        GlobalContext.protoManager = ProtoManager.Instance;
        mScene.DoLoad();
        Assert.True(mScene.UpdateLevelData(LEVEL, 0));
        mScene.LoadSceneConfig();
        mCamera = new SceneObject("camera", typeof(Camera)) { Tag = "MainCamera" }.Transform;
        MoveCamera(0, 0);
        // Two chunks in each direction are shown.
        mScene.SetChunkLoadParams(mCamera, viewDist: 1, loadRange: 2);
        mScene.DoChangeAfter();
    }

    private void MoveCamera(int x, int z) => mCamera.Position = new Vector3((x + 0.5f) * CHUNK, 5, (z + 0.5f) * CHUNK);
}
