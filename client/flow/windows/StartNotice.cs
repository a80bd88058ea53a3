using Engine;

namespace Kestrun.Game;

/// <summary>
/// Tells the player why the game can't start. The panel is part of the loading scene and its texts are in English,
/// because nothing else can be loaded at this point.
/// </summary>
internal static class StartNotice
{
    private const string PANEL = "PopupLayer/notice";

    /// <summary>Shows a message. The player can then try again, if that is possible, or quit.</summary>
    /// <param name="retry">Called when the player wants to try again; null if the player can only quit.</param>
    /// <param name="retryWord">The label of the retry button; null for "Try again".</param>
    public static void Show(string text, Action? retry = null, string? retryWord = null)
    {
        LogHelper.Error(text);
        SceneObject? camera = CommonHelper.GetLoadingUICameraGO();
        Transform? template = camera == null ? null : camera.Transform.Find(PANEL);
        if (template == null)
            return;

        PersistentRoot.FindOrCreate("EventSystem", typeof(EventSystem));
        SceneObject panel = SceneObject.Copy(template.SceneObject, template.Parent);
        panel.SetActive(true);
        MessagePanel.ButtonTexts words = MessagePanel.defaultTexts;
        var message = panel.AddComponent<MessagePanel>();
        if (retry is null)
            message.Show(text, confirmed: App.Quit, cancelled: null, words.Quit, words.Cancel);
        else
            message.Show(text, confirmed: TryAgain, cancelled: App.Quit, retryWord ?? words.Retry, words.Quit);

        void TryAgain()
        {
            EngineObject.Destroy(panel);
            retry();
        }
    }
}
