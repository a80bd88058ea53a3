using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// A panel over the game with the frame rate, which switches what costs time: the scene's parts and shaders, the hero's model
/// and looks, a crowd of his likes, the interface. It takes no values, and what it has switched stays so in this scene.
/// </summary>
public sealed class TestGraphicCase : BaseCase
{
    private const string FLOW = "CharacterSet/flow.cubemap";
    private const int MARGIN = 10;
    private const int NARROW = 280, WIDE = 360, NARROW_LIST = 160, WIDE_LIST = 200;
    private const int FPS_WIDTH = 120, FPS_HEIGHT = 20;
    private const int PROFESSIONS = 5;

    private enum ToolbarType { Scene, Role, Effect, UI }

    private static readonly string[] toolbarTypes = ["场景", "角色", "特效", "UI"];
    /// <summary>The scene's own interface, and what the scripts' windows lie on; hints are still told.</summary>
    private static readonly string[] mInterface = ["UICamera", "Windows"];
    private static readonly int[] mMapIds = [1001, 1002, 1003];

    /// <summary>Turned about, distance, and where the scripts' camera looks, for a hero who fills the picture.</summary>
    private static readonly object[] mNearView = [180, 10f, 0.6945927f, 45f, 0.5f, new Vector3(0, 1.5f, 0)];

    private TestGraphicGUI? mGUI;
    private Font? mFont;
    private Camera? mUICamera;
    private readonly List<Canvas> mCanvases = [];
    private MapSurfaces mMap = null!;
    private HeroFigures mFigures = null!;
    private DropDown mMaps = null!, mModels = null!, mLooks = null!;
    private readonly DropDown mT4MShaders = new("场景shader(T4M)", SurfaceShaders.Blended.Names, WIDE, WIDE_LIST);
    private readonly DropDown mLightmapShaders = new("场景shader(Lightmap)", SurfaceShaders.LightMapped.Names, WIDE, WIDE_LIST);

    private bool mShowGUI = true, mShowRole = true, mZoomCamera, mShowUI;
    private ToolbarType mActiveToolbar;
    private int mTestRoleCount;
    private int mFps = -1;
    private string mFpsText = "";

    public override void Enter(string[] param)
    {
        SceneManager scene = GlobalContext.sceneManager;
        if (scene.GetObjectById<Entity.BaseEntity>(scene.GetHeroID()) is not { } hero || hero.transform == null)
            throw new InvalidOperationException("there is no hero yet");
        mMaps = new("场景", [.. mMapIds.Select(id =>
            $"{id}:{ConfigHelper.GetMap(id)?.mapName}")], WIDE, WIDE_LIST);
        mModels = new("角色模型", [.. Enumerable.Range(1, PROFESSIONS).Select(id =>
            $"{id}:{ConfigHelper.GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, id)?.name}")], NARROW, NARROW_LIST);
        CreateGraphicGUI();
        mUICamera = SceneObject.Find(mInterface[0]).OrNull()?.GetComponent<Camera>();
        foreach (string layer in mInterface)
        {
            Canvas? canvas = SceneObject.Find(layer).OrNull()?.GetComponent<Canvas>();
            if (canvas != null)
                mCanvases.Add(canvas);
        }
        ShowUI(false);
        mFigures = new HeroFigures(hero, ResMgr.Instance.LoadResource<Texture>(FLOW, false, 0, true));
        mLooks = new("角色shader", mFigures.LookNames, NARROW, NARROW_LIST);
        mMap = new MapSurfaces(SceneObject.Find("map"));
    }

    public override void Exit()
    {
        // Without the panel nobody could bring it back.
        ShowUI(true);
        mFigures?.End();
        if (mGUI != null)
            EngineObject.Destroy(mGUI.SceneObject);
        mGUI = null;
    }

    public override void Update() => mFigures.Settle();
    public override bool CanQuit() => false;

    private void CreateGraphicGUI()
    {
        mGUI = new SceneObject("Graphic Test GUI").AddComponent<TestGraphicGUI>();
        mGUI.testCase = this;
        mFont = ResourceHelper.LoadResource<Font>("Fonts/WRYH.ttf");
    }

    private void Draw()
    {
        Gui.Font = mFont;
        var screen = new Rect(0, 0, Screen.Width, Screen.Height);
        using (Gui.Group(MathHelper.OffsetPath(screen, -MARGIN)))
        {
            DrawTestGUI();
            DrawStatsGUI(screen);
        }
    }

    private void DrawStatsGUI(Rect area)
    {
        int fps = GlobalContext.performManager.GetFPS();
        if (mFps != fps)
            mFpsText = string.Create(CultureInfo.InvariantCulture, $"fps:{mFps = fps}");
        Gui.Label(MathHelper.Top(MathHelper.Right(area, FPS_WIDTH), FPS_HEIGHT), mFpsText);
    }

    private void DrawTestGUI()
    {
        using (Gui.Row(NARROW))
        {
            mShowGUI = Gui.Toggle(mShowGUI, "显示调试UI");
            if (mShowGUI)
                mActiveToolbar = (ToolbarType)Gui.Toolbar((int)mActiveToolbar, toolbarTypes);
        }
        if (!mShowGUI)
            return;
        switch (mActiveToolbar)
        {
            case ToolbarType.Scene: DrawSceneGUI(); break;
            case ToolbarType.Role: DrawRoleGUI(); break;
            case ToolbarType.UI: DrawUIGUI(); break;
        }
    }

    private void DrawSceneGUI()
    {
        DrawShown(mMap.Blended, "显示T4M场景");
        DrawShown(mMap.LightMapped, "显示Lightmap场景");
        DrawShown(mMap.Others, "显示其它场景");
        if (mMaps.Draw())
            KxLuaHelper.DoSchemeChangeScene(mMapIds[mMaps.Chosen], 0, 0, 0, 0);
        if (mT4MShaders.Draw())
            mMap.Blended.Change(SurfaceShaders.Blended, mT4MShaders.Chosen);
        if (mLightmapShaders.Draw())
            mMap.LightMapped.Change(SurfaceShaders.LightMapped, mLightmapShaders.Chosen);
    }

    private static void DrawShown(Surfaces surfaces, string label)
    {
        bool isShown = surfaces.IsShown;
        if (Toggle(ref isShown, label))
            surfaces.Show(isShown);
    }

    private void DrawRoleGUI()
    {
        if (Toggle(ref mShowRole, "显示角色"))
            mFigures.Show(mShowRole);
        if (Toggle(ref mZoomCamera, "拉近镜头"))
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDebugChangeCamera, mZoomCamera ? mNearView : []);
        if (mModels.Draw())
            mFigures.ChangeModel(mModels.Chosen + 1);
        if (mLooks.Draw())
            mFigures.ChangeLook(mLooks.Chosen);
        using (Gui.Row(NARROW))
        {
            if (Gui.Button("创建测试角色"))
                mFigures.AddRoles(mTestRoleCount);
            string count = Gui.TextField(mTestRoleCount.ToString(CultureInfo.InvariantCulture));
            if (int.TryParse(count, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int changed))
                mTestRoleCount = changed;
        }
    }

    private void DrawUIGUI()
    {
        Toggle(ref mShowUI, "显示UI");
        ShowUI(mShowUI);
    }

    private void ShowUI(bool isShown)
    {
        mShowUI = isShown;
        if (mUICamera != null)
            mUICamera.Enabled = isShown;
        foreach (Canvas canvas in mCanvases)
        {
            if (canvas != null)
                canvas.Enabled = isShown;
        }
    }

    /// <returns>The player has changed it.</returns>
    private static bool Toggle(ref bool isOn, string label)
    {
        bool before = isOn;
        isOn = Gui.Toggle(isOn, label);
        return isOn != before;
    }

    /// <summary>Asks the case for its controls.</summary>
    public sealed class TestGraphicGUI : Behaviour
    {
        public TestGraphicCase? testCase;

        protected override void OnGui() => testCase?.Draw();
    }
}
