using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Game;

/// <summary>
/// The central object of a scene. It owns the scene's managers, runs them in a fixed order, and gives other code access
/// to them.
/// </summary>
public sealed partial class SceneManager : FrameSingleton<SceneManager>, IDataScene
{
    /// <summary>The managers of one game session, in the order in which they run.</summary>
    private readonly List<BaseMgr> mManagers = [];

    /// <summary>
    /// The managers that run after those in <see cref="mManagers"/>. Two of them, for sounds and for effects, already
    /// exist before a game session.
    /// </summary>
    private readonly List<BaseMgr> mBeforeMgr = [];

    private AudioMgr? mAudioMgr;
    private DataMgr? mDataMgr;
    private CacheMgr? mCacheMgr;
    private ResourceMgr? mResourceMgr;
    private AoiMgr? mAoiMgr;
    private PushMgr? mPushMgr;

    /// <summary>The entities of the scene; null before a game session. Setting another registry ends the old one.</summary>
    public IEntityRegistry? entities
    {
        get;
        set
        {
            if (field is BaseMgr previous)
            {
                bool wasRunning = mManagers.Remove(previous);
                if (wasRunning)
                    previous.End();
            }
            field = value;
        }
    }

    /// <summary>The texts and images above entities; null if no manager for them exists.</summary>
    public IHudMeshes? hudMgr { get; set; }

    /// <summary>
    /// True if the server sends entities' attributes only on request, and the client calculates fights itself.
    /// </summary>
    public bool oldAsynMode { get; set; }

    /// <summary>The general level of the players on this server. Scripts set it.</summary>
    public int serverLevel { get; set; } = IDataScene.DEFAULT_SERVER_LEVEL;

    public override void Init()
    {
        base.Init();
        mBeforeMgr.Add(mAudioMgr = new AudioMgr(this));
        mBeforeMgr.Add(effectMgr = new EffectMgr(this));
        foreach (BaseMgr manager in mBeforeMgr)
            manager.OnInit();
    }

    /// <summary>
    /// Creates the managers of a game session. Does nothing if they already exist, for example after the server has
    /// refused the first scene.
    /// </summary>
    public void DoLoad()
    {
        if (mManagers.Count > 0)
            return;
        mManagers.Add(mSceneMgr = new SceneMgr(this));
        mManagers.Add(mLightMgr = new LightMgr(this));
        var huds = new HudMgr(this);
        mManagers.Add(huds);
        hudMgr = huds;
        mManagers.Add(mSpriteMgr = new SpriteMgr(this));
        var registry = new EntityMgr(this);
        mManagers.Add(registry);
        entities = registry;
        mManagers.Add(mDataMgr = new DataMgr(this));
        mManagers.Add(new NotifyMgr(this));
        mManagers.Add(mTouchMgr = new TouchMgr(this));
        mManagers.Add(mResourceMgr = new ResourceMgr(this));
        mManagers.Add(new HeroMgr(this));
        // The cache is in the other list because it must be cleared after all managers in this one. It needs no OnInit.
        mBeforeMgr.Add(mCacheMgr = new CacheMgr(this));
        if (GlobalConstant.IS_NETWORK)
        {
            mManagers.Add(mVoiceMgr = new VoiceMgr(this));
            mManagers.Add(mAoiMgr = new AoiMgr(this));
            mManagers.Add(mPushMgr = new PushMgr(this));
        }
        foreach (BaseMgr manager in mManagers)
            manager.OnInit();
    }

    public override void Loop()
    {
        if (GlobalContext.appMgr != null && GlobalContext.appMgr.isPauseLoop)
            return;
        base.Loop();
        LoopAll(mManagers);
        LoopAll(mBeforeMgr);
    }

    public override void DoChangeBefore()
    {
        ForEachReversed(mManagers, manager => manager.OnBefore());
        ForEachReversed(mBeforeMgr, manager => manager.OnBefore());
    }

    public override void DoChangeAfter()
    {
        const string PLATES = "UICamera/ModelLayer/ScreenSpriteWindow/TitleSprite";
        GlobalContext.nameParent = CommonHelper.TransformFind(SceneObject.Find("UICamera"), PLATES);
        ForEach(mManagers, static manager => manager.OnAfter());
        ForEach(mBeforeMgr, static manager => manager.OnAfter());
    }

    /// <summary>Clears the data of all managers after a lost connection has been restored.</summary>
    public void ReconnectClearData()
    {
        ForEachReversed(mManagers, manager => manager.End());
        ForEachReversed(mBeforeMgr, manager => manager.End());
    }

    /// <summary>Initialises all managers again when the player is back in the game.</summary>
    public void ReconnectInitData()
    {
        ForEachReversed(mManagers, manager => manager.OnInit());
        ForEachReversed(mBeforeMgr, manager => manager.OnInit());
    }

    /// <summary>Ends and removes all managers.</summary>
    public void Clean()
    {
        ReconnectClearData();
        mManagers.Clear();
        mBeforeMgr.Clear();
    }

    public override void DoClean() => Clean();

    public override void Uninit()
    {
        Clean();
        base.Uninit();
    }

    // These methods loop by index, because a manager may end the session, which clears the lists.

    private static void LoopAll(List<BaseMgr> managers) => ForEach(managers, static manager => manager.OnLoop());

    private static void ForEach(List<BaseMgr> managers, Action<BaseMgr> action)
    {
        for (int i = 0; i < managers.Count; i++)
            action(managers[i]);
    }

    private static void ForEachReversed(List<BaseMgr> managers, Action<BaseMgr> action)
    {
        for (int i = managers.Count - 1; i >= 0; i--)
            if (i < managers.Count)
                action(managers[i]);
    }
}
