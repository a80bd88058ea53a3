namespace Kestrun.Server;

/// <summary>A player who is connected to the game's world.</summary>
internal interface IPlayer
{
    /// <summary>The name of the player's account.</summary>
    string User { get; }

    /// <summary>The hero that the player controls; null until they have chosen a role.</summary>
    Hero? Hero { get; set; }

    /// <summary>Queues an event for the player's client, without waiting until it is sent.</summary>
    void QueueEvent(byte[] record);

    /// <summary>
    /// Removes queued events that no longer apply, because the player's hero has left the place or the game. In the
    /// next place, the client would apply these events to the wrong entities.
    /// </summary>
    /// <param name="hasLeftGame">True if the player has left the game, so that all queued events are removed.</param>
    void RemoveOldEvents(bool hasLeftGame);

    /// <summary>Disconnects the player.</summary>
    /// <param name="reason">The last event that the player receives.</param>
    void Disconnect(byte[] reason);
}
