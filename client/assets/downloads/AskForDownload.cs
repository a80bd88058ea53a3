using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <summary>Asks the player before a large download, and says over what kind of network it would come.</summary>
public sealed class AskForDownload
{
    private string mTips = "";

    /// <summary>A routine that ends when the player has agreed, for which there has to be a network.</summary>
    public IEnumerator Show(string tips, string? btnText)
    {
        mTips = tips;
        bool isConfirmed = false;
        SceneObject? panel = null;
        try
        {
            // A change of scene takes the question away, but not the need for an answer.
            while (!isConfirmed)
            {
                panel = CommonHelper.ShowMsgPanel(GetText(App.Reachability), () => isConfirmed = true);
                if (panel == null)
                {
                    LogHelper.Error($"Nobody could be asked: {tips}");
                    yield break;
                }
                yield return FollowNetwork(panel, btnText);
            }
        }
        finally
        {
            EngineObject.Destroy(panel);
        }
    }

    /// <summary>As long as the question stands, it tells of the network as it is.</summary>
    private IEnumerator FollowNetwork(SceneObject panel, string? btnText)
    {
        Text? message = panel.Transform.Find("msgText").OrNull()?.GetComponent<Text>();
        SceneObject? button = panel.Transform.Find("btnPanel/sureBtn").OrNull()?.SceneObject;
        if (button != null && btnText is not null && FindText(button).OrNull() is { } label)
            label.Value = btnText;

        Reachability network = App.Reachability;
        while (panel != null)
        {
            yield return null;
            if (panel == null || App.Reachability == network)
                continue;
            network = App.Reachability;
            if (button != null)
                button.SetActive(network != Reachability.None);
            if (message != null)
                message.Value = GetText(network);
        }
    }

    public string GetNetworkTips(Reachability network) => GlobalContext.langManager.GetText(network switch
    {
        Reachability.Local => MessageCode.COMMON_UPDATE_WIFI_PROMPT,
        Reachability.Mobile => MessageCode.COMMON_UPDATE_NO_WIFI_PROMPT,
        _ => MessageCode.COMMON_UPDATE_NONETWORK_PROMPT,
    });

    private string GetText(Reachability network) => $"{mTips}\n{GetNetworkTips(network)}";

    private static Text? FindText(SceneObject root)
    {
        var texts = new List<Text>();
        root.GetInChildren(texts, inactive: true);
        return texts.FirstOrDefault();
    }
}
