namespace Kestrun;

/// <summary>Voice messages, for scripts. Without a network there are none.</summary>
[Given]
public static class KxLuaVoice
{
    /// <summary>Begins to record.</summary>
    public static void StartRecord()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StartRecord();
    }

    /// <summary>Ends that, and sends the message.</summary>
    /// <param name="bCancel">Throw the recording away instead of sending it.</param>
    public static void StopRecord(bool bCancel)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopRecord(bCancel);
    }

    /// <summary>Plays a message, at once or after those that wait.</summary>
    public static void PlayVoice(string shareId, bool playNow)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.PlayVoice(shareId, playNow);
    }

    /// <summary>Ends it.</summary>
    public static void StopVoice()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopVoice();
    }

    /// <summary>Says what the player's messages become: 1 or 2.</summary>
    public static void ChangeMode(int mode)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.ChangeVoiceMode(mode);
    }
}
