namespace Kestrun.Server;

/// <summary>What players say to one another.</summary>
internal sealed class TalkRequests(World world)
{
    private const int LONGEST_TEXT = 120;
    /// <summary>Messages in a second, and those that may come at once.</summary>
    private const float RATE = 0.5f;
    public const float BURST = 5;

    public void AddTo(RequestTable table) => table.Add("say", Say);

    /// <summary>All in the place hear it, or only the one whom it is for.</summary>
    private int Say(Hero hero, SpObject args, SpObject reply)
    {
        string text = args["text"]?.AsString()?.Trim() ?? "";
        if (text.Length > LONGEST_TEXT || !Writing.Text().IsMatch(text))
            return Refusal.WRONG_TEXT;
        if (hero.Place is null || hero.Talk.At(world.Schedule.Now, RATE) < 1)
            return Refusal.NOT_NOW;
        string to = args["to"]?.AsString() ?? "";
        Hero[] hearers = [.. world.Players.Where(other =>
            to == "" ? other.Place == hero.Place : other == hero || other.Name == to)];
        if (to != "" && hearers.Length < 2)
            return Refusal.NO_SUCH_ROLE;
        hero.Talk.Take(1);
        byte[] record = world.Schema.Push(ScriptEvent.Said, said =>
        {
            said.Insert("eid", hero.Id);
            said.Insert("name", hero.Name);
            said.Insert("text", text);
            said.Insert("to", to);
        });
        foreach (Hero hearer in hearers)
            hearer.Hear(record);
        return 0;
    }
}
