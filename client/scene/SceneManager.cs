using Engine;
using Kestrun.Com;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Game;

/// <summary>
/// The scene hub: owns the managers that a scene needs, steps them in their order, and is the one way to what they know.
/// </summary>
public sealed partial class SceneManager : FrameSingleton<SceneManager>, IDataScene
{
    /// <summary>Made anew with each game session, in the order in which they run.</summary>
    private readonly List<BaseMgr> mManagers = [];

    /// <summary>They run after the others. Those for sounds and effects are there before the game, too.</summary>
    private readonly List<BaseMgr> mBeforeMgr = [];

    private AudioMgr? mAudioMgr;
    private DataMgr? mDataMgr;
    private CacheMgr? mCacheMgr;
    private ResourceMgr? mResourceMgr;
    private AoiMgr? mAoiMgr;
    private PushMgr? mPushMgr;

    /// <summary>The entities of the scene; none before the game. Whoever takes the registry's place ends it.</summary>
    public IEntityRegistry? entities
    {
        get;
        set
        {
            if (field is BaseMgr last && mManagers.Remove(last))
                last.End();
            field = value;
        }
    }

    /// <summary>The texts and pictures above entities; none where nobody keeps any.</summary>
    public IHudMeshes? hudMgr { get; set; }

    /// <summary>The server sends entities' attributes only when asked, and the client computes fights itself.</summary>
    public bool oldAsynMode { get; set; }

    /// <summary>How far the server's players have come.</summary>
    public int serverLevel { get; set; } = IDataScene.DEFAULT_SERVER_LEVEL;

    public override void Init()
    {
        base.Init();
        mBeforeMgr.Add(mAudioMgr = new AudioMgr(this));
        mBeforeMgr.Add(effectMgr = new EffectMgr(this));
        foreach (BaseMgr manager in mBeforeMgr)
            manager.OnInit();
    }

    /// <summary>Creates the managers of the game's scenes. Who was refused his first scene may ask for it again.</summary>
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
        Step(mManagers);
        Step(mBeforeMgr);
    }

    public override void DoChangeBefore()
    {
        Backwards(mManagers, manager => manager.OnBefore());
        Backwards(mBeforeMgr, manager => manager.OnBefore());
    }

    public override void DoChangeAfter()
    {
        const string PLATES = "UICamera/ModelLayer/ScreenSpriteWindow/TitleSprite";
        GlobalContext.nameParent = CommonHelper.TransformFind(SceneObject.Find("UICamera"), PLATES);
        Forwards(mManagers, static manager => manager.OnAfter());
        Forwards(mBeforeMgr, static manager => manager.OnAfter());
    }

    /// <summary>A lost connection is back: everybody forgets what he knew.</summary>
    public void ReconnectClearData()
    {
        Backwards(mManagers, manager => manager.End());
        Backwards(mBeforeMgr, manager => manager.End());
    }

    /// <summary>The player is in the game again.</summary>
    public void ReconnectInitData()
    {
        Backwards(mManagers, manager => manager.OnInit());
        Backwards(mBeforeMgr, manager => manager.OnInit());
    }

    /// <summary>Takes every manager down.</summary>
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

    // By index: a manager may bring about the end of the session, which empties the lists.

    private static void Step(List<BaseMgr> managers) => Forwards(managers, static manager => manager.OnLoop());

    private static void Forwards(List<BaseMgr> managers, Action<BaseMgr> action)
    {
        for (int i = 0; i < managers.Count; i++)
            action(managers[i]);
    }

    private static void Backwards(List<BaseMgr> managers, Action<BaseMgr> action)
    {
        for (int i = managers.Count - 1; i >= 0; i--)
            if (i < managers.Count)
                action(managers[i]);
    }
}
