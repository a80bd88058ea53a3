using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Test;

/// <summary>
/// Measures the cost of each effect in the table "effect", and writes it to "effect.csv". Parameters: the number of
/// instances, the seconds for each measurement, and the ID of a single effect that is measured repeatedly (0 to measure
/// each effect once).
/// </summary>
public sealed class TestEffectCase : CostCase
{
    private const string LOG_FILE = "effect.csv";

    private readonly record struct Parts(int Particles, int Animations, int Animators, int Trails);

    private readonly Queue<int> mModelList = [];
    private readonly List<long> mEffectList = [];
    private bool mIsSingleEffect;
    private BaseEffect? mEffect;
    /// <summary>
    /// The numbers of particle systems, animations and trails in the newest effect. They are counted before the
    /// measurement ends, because the effect may end earlier.
    /// </summary>
    private Parts? mParts;

    protected override bool HasMoreKinds => mModelList.Count > 0;

    public override void Enter(string[] param)
    {
        base.Enter(param);
        int singleEffect = ParseInt(param, 2);
        mIsSingleEffect = singleEffect > 0;
        if (mIsSingleEffect)
        {
            mModelList.Enqueue(singleEffect);
        }
        else
        {
            IEnumerable<EffectConfig> rows = ConfigHelper.GetConfigs(ResourceDefine.EffectCfg).OfType<EffectConfig>();
            foreach (int effect in rows.Select(row => row.effectId).Order())
                mModelList.Enqueue(effect);
        }
        WriteLine(LOG_FILE, "Path", "ParticleSystems", "Animations", "Animators", "TrailRenderers", "Time(ms)", "DarwCall", "Score");
    }

    protected override void CreateNextMeasuredObjects()
    {
        // A single effect stays in the queue, so that it is measured repeatedly.
        int id = mIsSingleEffect ? mModelList.Peek() : mModelList.Dequeue();
        if (ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, id) is { } row &&
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId) is { modelPath: { } path })
            mCurPath = path;
        for (int i = 0; i < CREATE_COUNT; i++)
        {
            BaseEffect? effect = GlobalContext.sceneManager.PlaySceneEffect2(
                id, GetRandomPosition(), tagId: 0, useCache: false);
            if (effect is null)
                continue;
            mEffect = effect;
            mEffectList.Add(effect.id);
        }
        UpdateMeasurement();
    }

    protected override void UpdateMeasurement()
    {
        Transform? node = mEffect?.transform;
        if (mParts is null && node != null)
        {
            mParts = new(
                Count<ParticleSystem>(node), Count<AnimationPlayer>(node), Count<Animator>(node), Count<TrailRenderer>(node));
        }
    }

    protected override void RemoveAll()
    {
        foreach (long id in mEffectList)
            GlobalContext.sceneManager.RemoveSceneEffect(id);
        mEffectList.Clear();
    }

    /// <summary>
    /// Writes the result to the table. The column for draw calls is always 0, because draw calls aren't measured. The
    /// column only exists so that the table keeps its format.
    /// </summary>
    protected override void WriteResult(int time)
    {
        if (mParts is { } parts && mCurPath != "")
        {
            // Draw calls aren't measured, but the table has a column for them.
            const int DRAW_CALLS = 0;
            int score = parts.Particles + 2 * parts.Animations + 2 * parts.Animators + 3 * parts.Trails + time;
            WriteLine(
                LOG_FILE, mCurPath, parts.Particles, parts.Animations, parts.Animators, parts.Trails, time, DRAW_CALLS, score);
        }
        mEffect = null;
        mParts = null;
    }

    private static int Count<T>(Transform node) where T : Component =>
        EffectParts.GetActiveComponents(node.SceneObject).OfType<T>().Count();
}
