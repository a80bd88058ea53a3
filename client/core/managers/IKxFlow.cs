namespace Kestrun;

/// <summary>The notifications for managers about logins and scene changes.</summary>
public interface IKxFlow
{
    void DoLogin();
    void DoLogout();
    /// <summary>A new day has begun in the game.</summary>
    void DoDaily();
    /// <summary>The scene is about to change.</summary>
    void DoChangeBefore();
    /// <summary>The scene has changed.</summary>
    void DoChangeAfter();
    /// <summary>Pauses the manager before a scene change, and resumes it afterwards.</summary>
    /// <param name="bFlag">True to pause, false to resume.</param>
    void DoPauseLoop(bool bFlag);
}
