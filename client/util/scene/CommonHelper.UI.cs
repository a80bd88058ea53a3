using System.Collections;
using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>The few pieces of interface that the client shows without its scripts.</content>
public static partial class CommonHelper
{
    private const string LOADING_CAMERA = "Canvas/LoadingUICamera";
    private const string GAME_CAMERA = "UICamera";
    private const string MESSAGE_PANEL = "Loading/msgPanel.prefab";
    private const float NO_CAMERA_DEPTH = -999;

    /// <summary>Seconds after which a question that can't be shown counts as answered.</summary>
    private const float UNSEEN_CONFIRM_DELAY = 3;

    public static SceneObject? GetLoadingUICameraGO() => SceneObject.Find(LOADING_CAMERA);

    /// <summary>Where popups go: below the interface camera that is on top.</summary>
    public static SceneObject? GetUIPopupParent()
    {
        SceneObject? parent = FindPopupParent();
        if (parent == null)
            LogHelper.Error("GetUIPopupParent: can not find UI camera in scene!");
        return parent;
    }

    /// <summary>
    /// Changes which interface camera is on top, and takes the open popups there: nobody can answer what nobody sees.
    /// </summary>
    public static void KeepPopupsOnTop(Action change)
    {
        SceneObject? before = FindPopupParent();
        change();
        SceneObject? parent = FindPopupParent();
        if (before == null || parent == null || before == parent)
            return;
        var popups = new List<MessagePanel>();
        before.GetInChildren(popups, inactive: true);
        foreach (MessagePanel popup in popups)
            popup.Transform.SetParent(parent.Transform, false);
    }

    /// <summary>The camera of a loading screen that is hidden lives on, and doesn't count.</summary>
    private static SceneObject? FindPopupParent()
    {
        SceneObject? loading = IfShown(GetLoadingUICameraGO());
        SceneObject? game = IfShown(SceneObject.Find(GAME_CAMERA));
        SceneObject? top = loading != null && GetCameraDepth(loading) >= GetCameraDepth(game) ? loading : game;
        if (top == null)
            return null;
        Transform? layer = top.Transform.Find("PopupLayer");
        return layer == null ? top : layer.SceneObject;
    }

    private static SceneObject? IfShown(SceneObject? go) => go != null && go.ActiveInHierarchy ? go : null;

    private static float GetCameraDepth(SceneObject? go)
    {
        Camera? camera = go == null ? null : go.GetComponent<Camera>();
        return camera == null ? NO_CAMERA_DEPTH : camera.Depth;
    }

    /// <summary>
    /// Shows a message with a button to confirm, and one to cancel if there is something to do then. Pressing either
    /// closes the panel, unless it is to stay.
    /// </summary>
    /// <param name="confirmWord">What the first button says; null for the usual word.</param>
    public static SceneObject? ShowMsgPanel(string text, Action? action = null, Action? cancelAction = null,
        bool dontDestroy = false, string? confirmWord = null, string? cancelWord = null)
    {
        SceneObject? parent = GetUIPopupParent();
        if (parent == null)
            return null;
        SceneObject? panel = ResourceHelper.LoadGoInstance(MESSAGE_PANEL);
        if (panel == null)
        {
            LogHelper.Error("ShowMsgPanel: can not create msg panel!");
            return null;
        }
        Transform t = panel.Transform;
        t.SetParent(parent.Transform);
        t.LocalPosition = Vector3.Zero;
        t.LocalScale = Vector3.One;
        t.Rotation = Quaternion.Identity;
        // A change of scene keeps the player's hands off, but this he has to answer.
        SetEventSystemInputEnabled(true);
        panel.AddComponent<MessagePanel>().Ask(
            text, () => Answer(action), cancelAction is null ? null : () => Answer(cancelAction),
            confirmWord ?? MessagePanel.words.Confirm, cancelWord ?? MessagePanel.words.Cancel);
        return panel;

        void Answer(Action? answer)
        {
            if (!dontDestroy)
                EngineObject.Destroy(panel);
            answer?.Invoke();
        }
    }

    /// <summary>A routine that ends when the player has confirmed a message.</summary>
    public static IEnumerator WaitForConfirm(string tips) => WaitForAnswer(tips, confirm => ShowMsgPanel(tips, confirm));

    /// <summary>
    /// A routine that ends when the player wants to try again what has failed. The game can't go on without it, so the
    /// other answer is to leave.
    /// </summary>
    public static IEnumerator WaitForRetry(string tips) => WaitForAnswer(tips, confirm => ShowMsgPanel(
        tips, confirm, App.Quit, confirmWord: MessagePanel.words.Retry, cancelWord: MessagePanel.words.Quit));

    private static IEnumerator WaitForAnswer(string tips, Func<Action, SceneObject?> show)
    {
        bool isConfirmed = false;
        SceneObject? panel = show(() => isConfirmed = true);
        if (panel == null)
        {
            // Nobody can answer what nobody sees. Whoever asks tries again after the answer, so let them, but slowly.
            LogHelper.Error($"Nobody could be asked to confirm: {tips}");
            yield return Wait.RealSeconds(UNSEEN_CONFIRM_DELAY);
            yield break;
        }
        try
        {
            // A change of scene may take the panel away unanswered.
            while (!isConfirmed && panel != null)
                yield return null;
        }
        finally
        {
            // Nobody waits for the answer any more.
            EngineObject.Destroy(panel);
        }
    }

    /// <summary>Covers the whole screen with something invisible that catches every touch.</summary>
    [Given]
    public static SceneObject? ShowClickableMask(Action? action)
    {
        SceneObject? parent = GetUIPopupParent();
        if (parent == null)
            return null;
        var mask = new SceneObject("clickableMask", typeof(RectTransform), typeof(Image), typeof(Button));
        var rect = (RectTransform)mask.Transform;
        rect.SetParent(parent.Transform, false);
        // So that it grows with the window.
        (rect.AnchorMin, rect.AnchorMax) = (Vector2.Zero, Vector2.One);
        SetSizeFullScreen(rect);
        mask.GetComponent<Image>()!.Color = Color.Clear;
        mask.GetComponent<Button>()!.Clicked += () => action?.Invoke();
        return mask;
    }

    /// <summary>Lets the interface hear the player, or not.</summary>
    public static void SetEventSystemInputEnabled(bool enabled)
    {
        EventSystem? current = EventSystem.Current;
        if (current != null)
            current.InputEnabled = enabled;
    }

    /// <summary>Grows a picture in its own proportions until it covers the loading screen's background.</summary>
    public static void SetSameRateScreenBg(RectTransform? rt)
    {
        if (rt == null || FindBackground().OrNull() is not { } background)
            return;
        Vector2 size = rt.Rect.Size, room = background.Rect.Size * background.LocalScale.Y;
        rt.SetSize(size * MathF.Max(room.X / size.X, room.Y / size.Y));
        rt.LocalPosition = Vector3.Zero;
    }

    /// <summary>Makes a rectangle as wide as the loading screen's background.</summary>
    public static void SetAssemblyLengthAdaptScreen(RectTransform? rt)
    {
        if (rt != null && FindBackground().OrNull() is { } background)
            rt.SetSize(rt.Rect.Size with { X = background.Rect.Size.X });
    }

    private static RectTransform? FindBackground() =>
        GetLoadingUICameraGO().OrNull()?.Transform.Find("bg") as RectTransform;

    /// <summary>Fits the loading screen's background. On a screen taller than the design it is scaled to cover that.</summary>
    public static void FitBackground(RectTransform? background)
    {
        if (background == null)
            return;
        SetSizeFitScreen(background);
        WindowHelper.GetFullScreenSize(out _, out float height);
        background.LocalScale = Vector3.One * (height / background.Rect.Size.Y);
    }

    /// <summary>As wide as the screen and as high as the design.</summary>
    public static void SetSizeFitScreen(RectTransform? rt)
    {
        if (rt == null)
            return;
        WindowHelper.GetFullScreenSize(out float width, out _);
        WindowHelper.GetDesignSize(out _, out float height);
        rt.SetSize(new(width, height));
    }

    public static void SetSizeFullScreen(RectTransform? rt)
    {
        if (rt == null)
            return;
        WindowHelper.GetFullScreenSize(out float width, out float height);
        rt.SetSize(new(width, height));
    }
}
