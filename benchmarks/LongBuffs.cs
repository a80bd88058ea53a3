using Kestrun.Data;

namespace Kestrun.Benchmarks;

/// <summary>
/// Ten buffs that last longer than any measurement. Each of them sets a state and changes a property, and ends when the
/// fighter's health reaches zero.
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

    public static void AddTo(FightData fighter)
    {
        for (int id = 1; id <= COUNT; id++)
            fighter.buffData.AddBuff(id);
    }

    /// <summary>Returns a JSON table with a record for each buff.</summary>
    private static string Join(Func<int, string> createRecord) =>
        $"{{ {string.Join(",", Enumerable.Range(1, COUNT).Select(id => $"\"{id}\": {createRecord(id)}"))} }}";
}
