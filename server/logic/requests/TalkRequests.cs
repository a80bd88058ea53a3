namespace Kestrun.Server;

/// <summary>What players say to one another.</summary>
internal sealed class TalkRequests(World world)
{
    private const int LONGEST_TEXT = 120;
    /// <summary>Messages in a second, and those that may come at once.</summary>
    private const float RATE = 0.5f;
    public const float BURST = 5;
    /// <summary>The same for what one can read, however many speak. More would only hold up what else he hears.</summary>
    private const float READING = 10;
    public const float MOST_READ = 50;

    public void AddTo(RequestTable table) => table.Add("say", Say);

    /// <summary>All players hear it, or only the one whom it is for, wherever they are.</summary>
    private int Say(Hero hero, SpObject args, SpObject reply)
    {
        string text = args["text"]?.AsString()?.Trim() ?? "";
        if (text.Length > LONGEST_TEXT || !Writing.Text().IsMatch(text))
            return Refusal.WRONG_TEXT;
        if (hero.Role.Talk.At(world.Schedule.Now, RATE) < 1)
            return Refusal.NOT_NOW;
        string to = args["to"]?.AsString() ?? "";
        Hero? friend = world.Players.FirstOrDefault(other => other != hero && other.Name == to);
        if (to != "" && friend is null)
            return Refusal.NOT_PLAYING;
        // Who writes to him alone can do so again.
        if (friend is not null && !CanRead(friend))
            return Refusal.NOT_NOW;
        hero.Role.Talk.Take(1);
        if (friend is not null)
            Company.Meet(hero, friend);
        byte[] record = world.Schema.Push(ScriptEvent.Said, said =>
        {
            said.Insert("eid", hero.Id);
            said.Insert("name", hero.Name);
            said.Insert("text", text);
            said.Insert("to", to);
            said.Insert("place", hero.Role.SceneId);
        });
        foreach (Hero hearer in friend is null ? world.Players : [hero, friend])
        {
            if (hearer != hero && !CanRead(hearer))
                continue;
            hearer.Reading.Take(1);
            hearer.Hear(record);
        }
        return 0;
    }

    private bool CanRead(Hero hearer) => hearer.Reading.At(world.Schedule.Now, READING) >= 1;
}
