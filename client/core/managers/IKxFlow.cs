namespace Kestrun;

/// <summary>The notifications for managers about logins and scene changes.</summary>
public interface IKxFlow
{
    void DoLogin();
    void DoLogout();
    void DoDaily();
    void DoChangeBefore();
    void DoChangeAfter();
    void DoPauseLoop(bool bFlag);
}
