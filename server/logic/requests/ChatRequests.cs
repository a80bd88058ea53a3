namespace Kestrun.Server;

/// <summary>Requests to send chat messages.</summary>
internal sealed class ChatRequests(World world)
{
    private const int MAX_TEXT_LENGTH = 120;
    /// <summary>The number of messages per second that a player can send in the long run.</summary>
    private const float SEND_RATE = 0.5f;
    /// <summary>The number of messages that a player can send at once.</summary>
    public const float SEND_BURST = 5;
    /// <summary>
    /// The number of messages per second that a player can receive from all others together. More of them would delay
    /// other events.
    /// </summary>
    private const float RECEIVE_RATE = 10;
    /// <summary>The number of messages that a player can receive at once.</summary>
    public const float RECEIVE_BURST = 50;

    public void AddTo(RequestTable table) => table.Add("say", Say);

    /// <summary>
    /// Sends a chat message to all players, or only to the player that the request names. The players can be in any
    /// place.
    /// </summary>
    private int Say(Hero hero, SpObject args, SpObject reply)
    {
        string text = args["text"]?.AsString()?.Trim() ?? "";
        if (text.Length > MAX_TEXT_LENGTH || !TextPatterns.Text().IsMatch(text))
            return Refusal.WRONG_TEXT;
        if (hero.Role.ChatLimit.GetAvailable(world.Schedule.Now, SEND_RATE) < 1)
            return Refusal.NOT_NOW;

        string to = args["to"]?.AsString() ?? "";
        Hero? recipient = world.PlayerHeroes.FirstOrDefault(other => other != hero && other.Name == to);
        if (to != "" && recipient is null)
            return Refusal.NO_SUCH_PLAYER;
        // Refuse a private message while its recipient can't receive any, so that the sender can try again.
        if (recipient is not null && !CanReceive(recipient))
            return Refusal.NOT_NOW;

        hero.Role.ChatLimit.Spend(1);
        if (recipient is not null)
            RecentFriends.MakeFriends(hero, recipient);
        byte[] record = world.Schema.CreatePushEvent(ScriptEvent.Said, fields =>
        {
            fields.Insert("eid", hero.Id);
            fields.Insert("name", hero.Name);
            fields.Insert("text", text);
            fields.Insert("to", to);
            fields.Insert("place", hero.Role.SceneId);
        });
        // The sender also receives the message.
        IEnumerable<Hero> receivers = recipient is null ? world.PlayerHeroes : [hero, recipient];
        foreach (Hero player in receivers)
        {
            if (player != hero && !CanReceive(player))
                continue;
            player.ChatReceiveLimit.Spend(1);
            player.SendToPlayer(record);
        }
        return 0;
    }

    private bool CanReceive(Hero player) => player.ChatReceiveLimit.GetAvailable(world.Schedule.Now, RECEIVE_RATE) >= 1;
}
