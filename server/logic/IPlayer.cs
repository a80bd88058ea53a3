namespace Kestrun.Server;

/// <summary>Whoever plays a hero, as the world knows him.</summary>
internal interface IPlayer
{
    /// <summary>The name of his account.</summary>
    string User { get; }

    /// <summary>Null until he has chosen a role.</summary>
    Hero? Hero { get; set; }

    /// <summary>Keeps an event for his client, and never waits for it.</summary>
    void Tell(byte[] record);

    /// <summary>
    /// What still waits for him concerns him no more, now that he has left the place where it happened, or the game. In the next one
    /// he would take it for something there.
    /// </summary>
    /// <param name="isGone">He has left the game.</param>
    void Forget(bool isGone);

    /// <summary>He is sent away.</summary>
    /// <param name="why">The last event that he hears.</param>
    void Close(byte[] why);
}
