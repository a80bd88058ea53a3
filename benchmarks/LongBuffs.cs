using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// Ten buffs that outlast every measurement: each is a state, and a change of a property that the fighter must have to
/// keep it.
/// </summary>
internal static class LongBuffs
{
    private const int COUNT = 10;

    public static readonly IReadOnlyDictionary<string, string> Tables = new Dictionary<string, string>
    {
        ["buff"] = Join(id => $$"""
            { "id": {{id}}, "maxLayer": 1, "duration": 1e6, "isRemovePropertyZero": "hp", "buffEffectId": {{id}} }
            """),
        ["buff_effect"] = Join(id => $$"""
            [ { "buffEffectId": {{id}}, "layer": 1, "effectType": 8 },
              { "buffEffectId": {{id}}, "layer": 1, "effectType": 2, "effectValue1": "atk = 1", "heartbeat": 1e5 } ]
            """),
    };

    public static void Give(FightData fighter)
    {
        for (int id = 1; id <= COUNT; id++)
            fighter.buffData.AddBuff(id);
    }

    private static string Join(Func<int, string> write) =>
        $"{{ {string.Join(",", Enumerable.Range(1, COUNT).Select(id => $"\"{id}\": {write(id)}"))} }}";
}
