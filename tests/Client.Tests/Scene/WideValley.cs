using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>
/// A large scene that loads its objects while the camera moves. It consists of ten copies of the sample game's valley, side
/// by side along the X axis.
/// </summary>
internal sealed class WideValley
{
    public const int COPIES = 10;
    /// <summary>The number of frames in which the camera crosses one copy.</summary>
    public const int FRAMES_PER_COPY = (int)(WIDTH / METRES_PER_FRAME);

    private const int LEVEL_ID = 1001;
    /// <summary>The width of one copy in metres.</summary>
    private const float WIDTH = 64;
    /// <summary>The camera moves as fast as a quick hero: seven metres in a second.</summary>
    private const float METRES_PER_FRAME = 7 / 30f;
    /// <summary>The load parameters of the sample game's scripts: metres to the center, and chunks on each side of it.</summary>
    private const int VIEW_DISTANCE = 20, LOAD_RANGE = 4;
    /// <summary>The number of frames in which the objects around the start are loaded.</summary>
    private const int FIRST_LOAD_FRAMES = 100;

    /// <summary>All objects of the scene, whether loaded or not.</summary>
    private readonly List<(string Name, Vector3 Center)> mObjects = [];
    private readonly Dictionary<string, SceneObject> mCreatedObjects = [];
    /// <summary>The parent of all created objects.</summary>
    private readonly Transform mParent;
    private readonly Camera mCamera;
    private readonly Action mStep;

    /// <param name="stage">A stage on which the bundles of the valley are open.</param>
    /// <param name="step">Runs one frame.</param>
    public WideValley(Stage stage, Action step)
    {
        mStep = step;
        GlobalConstant.IS_NETWORK = false;
        Scenes.Load("valley");
        step();

        SceneManager scene = stage.Scene;
        scene.UpdateLevelData(LEVEL_ID, dungeonId: 0);
        // Add the copies to the scene's list of objects, which the scene manager loads afterwards.
        var records = (Dictionary<string, KxConfig>)GlobalContext.streamcfgManager.LoadSceneConfig("scene/valley", nameof(SceneGoInfo));
        foreach ((string path, KxConfig record) in records.ToArray())
        {
            for (int copy = 0; copy < COPIES; copy++)
            {
                string copyPath = copy == 0 ? path : $"{path} {copy}";
                AddObject(records, copyPath, (SceneGoInfo)record, offsetX: copy * WIDTH);
            }
        }
        scene.LoadSceneConfig();
        mParent = SceneObject.Find("map/things")!.Transform;

        mCamera = Camera.Main!;
        mCamera.Transform.Position = new(-WIDTH / 2, 6, 8);
        mCamera.Transform.EulerAngles = new(17, 90, 0);
        scene.SetChunkLoadParams(mCamera.Transform, VIEW_DISTANCE, LOAD_RANGE);
        scene.DoChangeAfter();
        for (int i = 0; i < FIRST_LOAD_FRAMES; i++)
            step();
    }

    /// <summary>The number of objects that are shown now.</summary>
    public int ShownObjectCount => mCreatedObjects.Values.Count(created => created.ActiveInHierarchy);

    /// <summary>
    /// The shortest distance in metres from the camera to an object in its view that wasn't shown. Infinity if there was
    /// none.
    /// </summary>
    public float NearestMissingDistance { get; private set; } = float.PositiveInfinity;

    /// <summary>Moves the camera forward and runs one frame.</summary>
    public void MoveCamera()
    {
        mCamera.Transform.Position += new Vector3(METRES_PER_FRAME, 0, 0);
        mStep();
    }

    /// <summary>Updates <see cref="NearestMissingDistance"/>.</summary>
    public void CheckMissingObjects()
    {
        for (int i = mCreatedObjects.Count; i < mParent.ChildCount; i++)
        {
            SceneObject created = mParent.GetChild(i).SceneObject;
            mCreatedObjects.Add(created.Name, created);
        }

        foreach ((string name, Vector3 center) in mObjects)
        {
            float distance = Vector3.Distance(center, mCamera.Transform.Position);
            if (distance < NearestMissingDistance && IsInView(center) && !IsShown(name))
                NearestMissingDistance = distance;
        }
    }

    private bool IsShown(string name) =>
        mCreatedObjects.TryGetValue(name, out SceneObject? created) && created.ActiveInHierarchy;

    private bool IsInView(Vector3 position)
    {
        Vector3 viewport = mCamera.WorldToViewport(position);
        return viewport.Z > mCamera.Near && viewport.X is > 0 and < 1 && viewport.Y is > 0 and < 1;
    }

    /// <summary>Adds a copy of an object to the scene's list, some metres further along the X axis.</summary>
    private void AddObject(Dictionary<string, KxConfig> records, string path, SceneGoInfo original, float offsetX)
    {
        float[] center = [original.boundsPos![0] + offsetX, .. original.boundsPos[1..]];
        records[path] = new SceneGoInfo
        {
            prefab = original.prefab,
            pos = [original.pos![0] + offsetX, .. original.pos[1..]],
            rot = original.rot,
            scale = original.scale,
            boundsPos = center,
            boundsSize = original.boundsSize,
        };
        string name = path[(path.LastIndexOf('/') + 1)..];
        mObjects.Add((name, MathHelper.ToVector3(center)));
    }
}
