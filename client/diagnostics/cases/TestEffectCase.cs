using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Test;

/// <summary>
/// What each effect of the table "effect" costs, in "effect.csv". Its values: how many of each, for how many seconds, and the
/// number of the one to be measured over and over; 0 for each of them once.
/// </summary>
public sealed class TestEffectCase : CostCase
{
    private const string LOG_FILE = "effect.csv";

    private readonly record struct Parts(int Particles, int Animations, int Animators, int Trails);

    private readonly Queue<int> mModelList = [];
    private readonly List<long> mEffectList = [];
    private bool mIsOne;
    private BaseEffect? mEffect;
    /// <summary>What the last one consists of. It may be over before its time has been taken.</summary>
    private Parts? mParts;

    protected override bool HasMore => mModelList.Count > 0;

    public override void Enter(string[] param)
    {
        base.Enter(param);
        int id = ToInt(param, 2);
        mIsOne = id > 0;
        IEnumerable<int> all = ConfigHelper.GetConfigs(ResourceDefine.EffectCfg).OfType<EffectConfig>().Select(row => row.effectId);
        foreach (int effect in mIsOne ? [id] : (int[])[.. all.Order()])
            mModelList.Enqueue(effect);
        WriteLine(LOG_FILE, "Path", "ParticleSystems", "Animations", "Animators", "TrailRenderers", "Time(ms)", "DarwCall", "Score");
    }

    protected override void CreateNext()
    {
        int id = mIsOne ? mModelList.Peek() : mModelList.Dequeue();
        if (ConfigHelper.GetConfig<EffectConfig>(ResourceDefine.EffectCfg, id) is { } row &&
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId) is { modelPath: { } path })
            mCurPath = path;
        for (int i = 0; i < CREATE_COUNT; i++)
        {
            if (GlobalContext.sceneManager.PlaySceneEffect2(id, ChoosePlace(), 0, false) is { } effect)
                mEffectList.Add((mEffect = effect).id);
        }
        Watch();
    }

    protected override void Watch()
    {
        Transform? node = mEffect?.transform;
        if (mParts is null && node != null)
            mParts = new(Count<ParticleSystem>(node), Count<AnimationPlayer>(node), Count<Animator>(node), Count<TrailRenderer>(node));
    }

    protected override void RemoveAll()
    {
        foreach (long id in mEffectList)
            GlobalContext.sceneManager.RemoveSceneEffect(id);
        mEffectList.Clear();
    }

    /// <summary>Nobody counts what is drawn; the column stays for those who read these tables.</summary>
    protected override void Report(int time)
    {
        if (mParts is { } parts && mCurPath != "")
        {
            int score = parts.Particles + 2 * parts.Animations + 2 * parts.Animators + 3 * parts.Trails + time;
            WriteLine(LOG_FILE, mCurPath, parts.Particles, parts.Animations, parts.Animators, parts.Trails, time, 0, score);
        }
        mEffect = null;
        mParts = null;
    }

    private static int Count<T>(Transform node) where T : Component => EffectParts.Find(node.SceneObject).OfType<T>().Count();
}
