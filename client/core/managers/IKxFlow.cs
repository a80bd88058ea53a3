namespace Kestrun;

/// <summary>What a manager that takes part in logins and scene changes is told.</summary>
public interface IKxFlow
{
    void DoLogin();
    void DoLogout();
    void DoDaily();
    void DoChangeBefore();
    void DoChangeAfter();
    void DoPauseLoop(bool bFlag);
}
