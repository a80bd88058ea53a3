using Engine;

namespace Kestrun.Game;

/// <summary>
/// Tells the player why the game can't start. The panel is part of the loading scene and its texts are in English,
/// because nothing else can be loaded at this point.
/// </summary>
internal static class StartNotice
{
    private const string PANEL = "PopupLayer/notice";

    /// <param name="retry">Called when the player wants to try again; null if the player can only quit.</param>
    /// <param name="retryWord">The label of the retry button; null for "Try again".</param>
    public static void Show(string text, Action? retry = null, string? retryWord = null)
    {
        LogHelper.Error(text);
        SceneObject? panel = CommonHelper.GetLoadingUICameraGO().OrNull()?.Transform.Find(PANEL).OrNull()?.SceneObject;
        if (panel == null)
            return;
        PersistentRoot.FindOrCreate("EventSystem", typeof(EventSystem));
        SceneObject shown = SceneObject.Copy(panel, panel.Transform.Parent);
        shown.SetActive(true);
        MessagePanel.ButtonTexts words = MessagePanel.defaultTexts;
        var question = shown.AddComponent<MessagePanel>();
        if (retry is null)
            question.Show(text, App.Quit, null, words.Quit, words.Cancel);
        else
            question.Show(text, TryAgain, App.Quit, retryWord ?? words.Retry, words.Quit);

        void TryAgain()
        {
            EngineObject.Destroy(shown);
            retry();
        }
    }
}
