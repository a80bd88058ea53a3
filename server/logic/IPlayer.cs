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

    /// <summary>He is sent away.</summary>
    /// <param name="why">The last event that he hears.</param>
    void Close(byte[] why);
}
