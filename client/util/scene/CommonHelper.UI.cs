using System.Collections;
using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>Methods for those parts of the interface that the client shows without scripts, such as messages.</content>
public static partial class CommonHelper
{
    private const string LOADING_CAMERA = "Canvas/LoadingUICamera";
    private const string GAME_CAMERA = "UICamera";
    private const string MESSAGE_PANEL = "Loading/msgPanel.prefab";
    private const float NO_CAMERA_DEPTH = -999;

    /// <summary>The time in seconds after which a question that can't be shown counts as confirmed.</summary>
    private const float UNSEEN_CONFIRM_DELAY = 3;

    public static SceneObject? GetLoadingUICameraGO() => SceneObject.Find(LOADING_CAMERA);

    /// <summary>
    /// Returns the object to which popups are added. It belongs to the interface camera that is on top.
    /// </summary>
    public static SceneObject? GetUIPopupParent()
    {
        SceneObject? parent = FindPopupParent();
        if (parent == null)
            LogHelper.Error("GetUIPopupParent: can not find UI camera in scene!");
        return parent;
    }

    /// <summary>
    /// Runs a change that brings another interface camera to the top, and then moves the open popups to that camera.
    /// Otherwise the player couldn't see them.
    /// </summary>
    public static void ChangeCameraAndMovePopups(Action change)
    {
        SceneObject? before = FindPopupParent();
        change();
        SceneObject? parent = FindPopupParent();
        if (before == null || parent == null || before == parent)
            return;

        // Another camera is on top now. Move the open messages there.
        var popups = new List<MessagePanel>();
        before.GetInChildren(popups, inactive: true);
        foreach (MessagePanel popup in popups)
            popup.Transform.SetParent(parent.Transform, keepWorld: false);
    }

    /// <summary>
    /// Returns the object to which popups are added, or null if no interface camera is active. Hidden cameras are
    /// ignored, because the loading screen keeps its camera while it is hidden.
    /// </summary>
    private static SceneObject? FindPopupParent()
    {
        SceneObject? loading = NullIfHidden(GetLoadingUICameraGO());
        SceneObject? game = NullIfHidden(SceneObject.Find(GAME_CAMERA));
        bool isLoadingOnTop = loading != null && GetCameraDepth(loading) >= GetCameraDepth(game);
        SceneObject? top = isLoadingOnTop ? loading : game;
        if (top == null)
            return null;
        Transform? layer = top.Transform.Find("PopupLayer");
        return layer == null ? top : layer.SceneObject;
    }

    private static SceneObject? NullIfHidden(SceneObject? go) => go != null && go.ActiveInHierarchy ? go : null;

    private static float GetCameraDepth(SceneObject? go)
    {
        Camera? camera = go == null ? null : go.GetComponent<Camera>();
        return camera == null ? NO_CAMERA_DEPTH : camera.Depth;
    }

    /// <summary>
    /// Shows a message with a button to confirm it. There is a second button if <paramref name="cancelAction"/> isn't
    /// null. Both buttons close the message, unless <paramref name="dontDestroy"/> is true.
    /// </summary>
    /// <param name="confirmWord">The text of the first button, or null for the default text.</param>
    /// <param name="cancelWord">The text of the second button, or null for the default text.</param>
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

        // The player's input is ignored while the scene changes, but this message needs an answer.
        SetEventSystemInputEnabled(true);
        Action? onCancelClicked = cancelAction is null ? null : () => CloseAndInvoke(cancelAction);
        panel.AddComponent<MessagePanel>().Show(
            text, () => CloseAndInvoke(action), onCancelClicked,
            confirmWord ?? MessagePanel.defaultTexts.Confirm, cancelWord ?? MessagePanel.defaultTexts.Cancel);
        return panel;

        void CloseAndInvoke(Action? clickAction)
        {
            if (!dontDestroy)
                EngineObject.Destroy(panel);
            clickAction?.Invoke();
        }
    }

    /// <summary>Shows a message and waits until the player has confirmed it.</summary>
    public static IEnumerator WaitForConfirm(string tips) => WaitForAnswer(tips, confirm => ShowMsgPanel(tips, confirm));

    /// <summary>
    /// Shows an error and waits until the player wants to try again. The game can't continue without that, so the only
    /// other choice is to quit.
    /// </summary>
    public static IEnumerator WaitForRetry(string tips) => WaitForAnswer(tips, confirm => ShowMsgPanel(
        tips, confirm, App.Quit, confirmWord: MessagePanel.defaultTexts.Retry, cancelWord: MessagePanel.defaultTexts.Quit));

    /// <summary>
    /// Asks a question and waits until the player has pressed one of two buttons. If the question can't be shown, no
    /// button is pressed.
    /// </summary>
    public static IEnumerator WaitForChoice(
        string question, string firstWord, Action firstChosen, string secondWord, Action secondChosen) =>
        WaitForAnswer(question, endWaiting => ShowMsgPanel(
            question, firstChosen + endWaiting, secondChosen + endWaiting, confirmWord: firstWord, cancelWord: secondWord));

    private static IEnumerator WaitForAnswer(string tips, Func<Action, SceneObject?> show)
    {
        bool isConfirmed = false;
        SceneObject? panel = show(() => isConfirmed = true);
        if (panel == null)
        {
            // The message can't be shown, so the player can't confirm it. Most callers try again after this method, so
            // wait a little to avoid a fast endless loop.
            LogHelper.Error($"The player couldn't be asked to confirm: {tips}");
            yield return Wait.RealSeconds(UNSEEN_CONFIRM_DELAY);
            yield break;
        }
        try
        {
            // A change of scene can destroy the message before the player has confirmed it.
            while (!isConfirmed && panel != null)
                yield return null;
        }
        finally
        {
            // This also runs if the caller no longer waits. The message isn't needed any more.
            EngineObject.Destroy(panel);
        }
    }

    /// <summary>Covers the whole screen with an invisible button that gets every touch.</summary>
    [Given]
    public static SceneObject? ShowClickableMask(Action? action)
    {
        SceneObject? parent = GetUIPopupParent();
        if (parent == null)
            return null;
        var mask = new SceneObject("clickableMask", typeof(RectTransform), typeof(Image), typeof(Button));
        var rect = (RectTransform)mask.Transform;
        rect.SetParent(parent.Transform, keepWorld: false);
        // With these anchors, the mask grows together with the window.
        rect.AnchorMin = Vector2.Zero;
        rect.AnchorMax = Vector2.One;
        SetSizeFullScreen(rect);
        mask.GetComponent<Image>()!.Color = Color.Clear;
        mask.GetComponent<Button>()!.Clicked += () => action?.Invoke();
        return mask;
    }

    /// <summary>Sets whether the interface reacts to the player's input.</summary>
    public static void SetEventSystemInputEnabled(bool enabled)
    {
        EventSystem? current = EventSystem.Current;
        if (current != null)
            current.InputEnabled = enabled;
    }

    /// <summary>
    /// Enlarges an image, without changing its proportions, until it covers the background of the loading screen.
    /// </summary>
    public static void SetSameRateScreenBg(RectTransform? rt)
    {
        if (rt == null)
            return;
        RectTransform? background = FindLoadingBackground();
        if (background == null)
            return;

        Vector2 size = rt.Rect.Size;
        Vector2 backgroundSize = background.Rect.Size * background.LocalScale.Y;
        float scale = MathF.Max(backgroundSize.X / size.X, backgroundSize.Y / size.Y);
        rt.SetSize(size * scale);
        rt.LocalPosition = Vector3.Zero;
    }

    /// <summary>Makes a rectangle as wide as the background of the loading screen.</summary>
    public static void SetAssemblyLengthAdaptScreen(RectTransform? rt)
    {
        if (rt == null)
            return;
        RectTransform? background = FindLoadingBackground();
        if (background != null)
            rt.SetSize(rt.Rect.Size with { X = background.Rect.Size.X });
    }

    private static RectTransform? FindLoadingBackground() =>
        GetLoadingUICameraGO().OrNull()?.Transform.Find("bg") as RectTransform;

    /// <summary>
    /// Makes the background of the loading screen cover the whole screen. If the screen is higher than the design area
    /// (see <see cref="WindowHelper"/>), the background is enlarged without changing its proportions.
    /// </summary>
    public static void FitBackground(RectTransform? background)
    {
        if (background == null)
            return;
        SetSizeFitScreen(background);
        WindowHelper.GetFullScreenSize(out _, out float height);
        background.LocalScale = Vector3.One * (height / background.Rect.Size.Y);
    }

    /// <summary>
    /// Makes a rectangle as wide as the screen and as high as the design area (see <see cref="WindowHelper"/>).
    /// </summary>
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
