namespace Kestrun;

/// <summary>Voice messages, for scripts. They do nothing if the player is offline.</summary>
[Given]
public static class KxLuaVoice
{
    /// <summary>Starts recording a message.</summary>
    public static void StartRecord()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StartRecord();
    }

    /// <summary>Stops recording and sends the message.</summary>
    /// <param name="bCancel">True to delete the recording instead of sending it.</param>
    public static void StopRecord(bool bCancel)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopRecord(bCancel);
    }

    /// <summary>Plays a message, either immediately or after those that are waiting.</summary>
    public static void PlayVoice(string shareId, bool playNow)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.PlayVoice(shareId, playNow);
    }

    /// <summary>Stops the message that is playing.</summary>
    public static void StopVoice()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopVoice();
    }

    /// <summary>Sets how the player's messages are sent: 1 for the voice only, 2 for the voice with its text.</summary>
    public static void ChangeMode(int mode)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.ChangeVoiceMode(mode);
    }
}
