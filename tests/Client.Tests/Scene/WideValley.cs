using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Tests;

/// <summary>The valley ten times over, side by side, and a camera that runs through it from end to end.</summary>
internal sealed class WideValley
{
    public const int COPIES = 10;
    /// <summary>Frames for each of them, at a quick hero's pace.</summary>
    public const int FRAMES = (int)(WIDTH / PACE);

    private const int PLACE = 1001;
    private const float WIDTH = 64, PACE = 7 / 30f;
    /// <summary>As the valley's window asks for it.</summary>
    private const int AHEAD = 20, AROUND = 4;

    private readonly List<(string Name, Vector3 Middle)> mThings = [];
    private readonly Dictionary<string, SceneObject> mMade = [];
    private readonly Transform mHome;
    private readonly Camera mEye;
    private readonly Action mStep;

    /// <param name="stage">With the bundles of the valley.</param>
    /// <param name="step">Lets a frame pass.</param>
    public WideValley(Stage stage, Action step)
    {
        mStep = step;
        GlobalConstant.IS_NETWORK = false;
        Scenes.Load("valley");
        step();
        SceneManager scene = stage.Scene;
        scene.UpdateLevelData(PLACE, 0);
        var list = (Dictionary<string, KxConfig>)GlobalContext.streamcfgManager.LoadSceneConfig("scene/valley", nameof(SceneGoInfo));
        foreach ((string path, KxConfig record) in list.ToArray())
            for (int copy = 0; copy < COPIES; copy++)
                Place(list, $"{path}{(copy == 0 ? "" : $" {copy}")}", (SceneGoInfo)record, copy * WIDTH);
        scene.LoadSceneConfig();
        mHome = SceneObject.Find("map/things")!.Transform;
        mEye = Camera.Main!;
        mEye.Transform.Position = new(-WIDTH / 2, 6, 8);
        mEye.Transform.EulerAngles = new(17, 90, 0);
        scene.SetChunkLoadParams(mEye.Transform, AHEAD, AROUND);
        scene.DoChangeAfter();
        for (int i = 0; i < 100; i++)
            step();
    }

    public int Shown => mMade.Values.Count(thing => thing.ActiveInHierarchy);

    /// <summary>Metres to the nearest thing that should have been seen, and wasn't there.</summary>
    public float NearestHole { get; private set; } = float.PositiveInfinity;

    public void Run()
    {
        mEye.Transform.Position += new Vector3(PACE, 0, 0);
        mStep();
    }

    public void LookForHoles()
    {
        for (int i = mMade.Count; i < mHome.ChildCount; i++)
            mMade.Add(mHome.GetChild(i).SceneObject.Name, mHome.GetChild(i).SceneObject);
        foreach ((string name, Vector3 middle) in mThings)
        {
            float distance = Vector3.Distance(middle, mEye.Transform.Position);
            if (distance < NearestHole && IsInView(middle) &&
                !(mMade.TryGetValue(name, out SceneObject? thing) && thing.ActiveInHierarchy))
                NearestHole = distance;
        }
    }

    private bool IsInView(Vector3 place)
    {
        Vector3 seen = mEye.WorldToViewport(place);
        return seen.Z > mEye.Near && seen.X is > 0 and < 1 && seen.Y is > 0 and < 1;
    }

    private void Place(Dictionary<string, KxConfig> list, string path, SceneGoInfo thing, float right)
    {
        float[] middle = [thing.boundsPos![0] + right, .. thing.boundsPos[1..]];
        list[path] = new SceneGoInfo
        {
            prefab = thing.prefab,
            pos = [thing.pos![0] + right, .. thing.pos[1..]],
            rot = thing.rot,
            scale = thing.scale,
            boundsPos = middle,
            boundsSize = thing.boundsSize,
        };
        mThings.Add((path[(path.LastIndexOf('/') + 1)..], MathHelper.ToVector3(middle)));
    }
}
