using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// Shows a panel with the frame rate and with switches for everything that takes much time to draw: the parts and shaders
/// of the scene, the hero's model and shader, copies of the hero, and the interface. The case has no parameters. Its
/// changes remain until the scene changes.
/// </summary>
public sealed class TestGraphicCase : BaseCase
{
    private const string FLOW_TEXTURE = "CharacterSet/flow.cubemap";
    private const string INTERFACE_CAMERA = "UICamera";
    private const int MARGIN = 10;
    private const int NARROW = 280, WIDE = 360, NARROW_LIST = 160, WIDE_LIST = 200;
    private const int FPS_WIDTH = 120, FPS_HEIGHT = 20;
    private const int PROFESSIONS = 5;

    private enum ToolbarType { Scene, Role, Effect, UI }

    /// <summary>The labels of the tabs: scene, characters, effects and interface.</summary>
    private static readonly string[] toolbarTypes = ["场景", "角色", "特效", "UI"];
    /// <summary>
    /// The objects that are hidden together with the interface: its camera, and the canvas of the scripts' windows.
    /// Hints are on another canvas and stay visible.
    /// </summary>
    private static readonly string[] mInterfaceObjects = [INTERFACE_CAMERA, "Windows"];
    private static readonly int[] mMapIds = [1001, 1002, 1003];

    /// <summary>
    /// Arguments for the scripts' camera that show the hero at a short distance. The last one is the point that the
    /// camera looks at.
    /// </summary>
    private static readonly object[] mCloseUpView = [180, 10f, 0.6945927f, 45f, 0.5f, new Vector3(0, 1.5f, 0)];

    private TestGraphicGUI? mGUI;
    private Font? mFont;
    private Camera? mUICamera;
    private readonly List<Canvas> mCanvases = [];
    private MapSurfaces mMapSurfaces = null!;
    private HeroCopies mHeroCopies = null!;
    private DropDown mMaps = null!, mModels = null!, mShaders = null!;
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
        var hero = scene.GetObjectById<Entity.BaseEntity>(scene.GetHeroID());
        if (hero is null || hero.transform == null)
            throw new InvalidOperationException("there is no hero yet");

        // The lists have Chinese captions, like the whole panel: "scene", "character model" and "character shader".
        string[] mapNames = [.. mMapIds.Select(id => $"{id}:{ConfigHelper.GetMap(id)?.mapName}")];
        mMaps = new("场景", mapNames, WIDE, WIDE_LIST);
        string[] modelNames = [.. Enumerable.Range(1, PROFESSIONS).Select(id =>
            $"{id}:{ConfigHelper.GetConfig<PlayerConfig>(ResourceDefine.PlayerCfg, id)?.name}")];
        mModels = new("角色模型", modelNames, NARROW, NARROW_LIST);
        CreateGraphicGUI();

        mUICamera = SceneObject.Find(INTERFACE_CAMERA).OrNull()?.GetComponent<Camera>();
        foreach (string name in mInterfaceObjects)
        {
            Canvas? canvas = SceneObject.Find(name).OrNull()?.GetComponent<Canvas>();
            if (canvas != null)
                mCanvases.Add(canvas);
        }
        ShowUI(false);

        var reflection = ResMgr.Instance.LoadResource<Texture>(FLOW_TEXTURE, bNeedCache: false, notifyData: 0, isSync: true);
        mHeroCopies = new HeroCopies(hero, reflection);
        mShaders = new("角色shader", mHeroCopies.ShaderNames, NARROW, NARROW_LIST);
        mMapSurfaces = new MapSurfaces(SceneObject.Find("map"));
    }

    public override void Exit()
    {
        // Show the interface again, because the panel that could do it disappears.
        ShowUI(true);
        mHeroCopies?.StopTimer();
        if (mGUI != null)
            EngineObject.Destroy(mGUI.SceneObject);
        mGUI = null;
    }

    public override void Update() => mHeroCopies.PlaceLoadedCopies();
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
        {
            mFps = fps;
            mFpsText = string.Create(CultureInfo.InvariantCulture, $"fps:{fps}");
        }
        Gui.Label(MathHelper.Top(MathHelper.Right(area, FPS_WIDTH), FPS_HEIGHT), mFpsText);
    }

    private void DrawTestGUI()
    {
        using (Gui.Row(NARROW))
        {
            // This switch hides the panel itself.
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
            // The tab for effects has no controls.
        }
    }

    private void DrawSceneGUI()
    {
        // Switches that show or hide the ground, the light-mapped objects, and everything else.
        DrawVisibilityToggle(mMapSurfaces.Blended, "显示T4M场景");
        DrawVisibilityToggle(mMapSurfaces.LightMapped, "显示Lightmap场景");
        DrawVisibilityToggle(mMapSurfaces.Others, "显示其它场景");
        // A list of scenes to which the hero can go, and two lists of shaders.
        if (mMaps.DrawAndCheckChange())
            KxLuaHelper.DoSchemeChangeScene(mMapIds[mMaps.SelectedIndex], x: 0, y: 0, z: 0, type: 0);
        if (mT4MShaders.DrawAndCheckChange())
            mMapSurfaces.Blended.ChangeShader(SurfaceShaders.Blended, mT4MShaders.SelectedIndex);
        if (mLightmapShaders.DrawAndCheckChange())
            mMapSurfaces.LightMapped.ChangeShader(SurfaceShaders.LightMapped, mLightmapShaders.SelectedIndex);
    }

    private static void DrawVisibilityToggle(Surfaces surfaces, string label)
    {
        bool isShown = surfaces.IsShown;
        if (Toggle(ref isShown, label))
            surfaces.Show(isShown);
    }

    private void DrawRoleGUI()
    {
        // Switches that show or hide the characters, and that move the camera closer to the hero.
        if (Toggle(ref mShowRole, "显示角色"))
            mHeroCopies.Show(mShowRole);
        if (Toggle(ref mZoomCamera, "拉近镜头"))
            GlobalContext.eventDispatcher.Execute(KxEventType.OnDebugChangeCamera, mZoomCamera ? mCloseUpView : []);
        // The models are numbered from 1.
        if (mModels.DrawAndCheckChange())
            mHeroCopies.ChangeModel(mModels.SelectedIndex + 1);
        if (mShaders.DrawAndCheckChange())
            mHeroCopies.ChangeShader(mShaders.SelectedIndex);
        // A button that creates copies of the hero, and a field for their number.
        using (Gui.Row(NARROW))
        {
            if (Gui.Button("创建测试角色"))
                mHeroCopies.AddRoles(mTestRoleCount);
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

    /// <returns>True if the user has changed the value.</returns>
    private static bool Toggle(ref bool isOn, string label)
    {
        bool before = isOn;
        isOn = Gui.Toggle(isOn, label);
        return isOn != before;
    }

    /// <summary>Draws the panel.</summary>
    public sealed class TestGraphicGUI : Behaviour
    {
        public TestGraphicCase? testCase;

        protected override void OnGui() => testCase?.Draw();
    }
}
