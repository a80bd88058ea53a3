using System.Numerics;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Tests.Entities;

public sealed class FightTests : FightTest
{
    /// <param name="away">In front of her; behind, if it is negative.</param>
    /// <param name="blows">When they land, in seconds after the motion's start.</param>
    [Theory]
    [InlineData(101, 1.5f, 0.46)]
    [InlineData(101, 4f)]
    [InlineData(101, -1.5f)]
    [InlineData(102, 1.5f, 0.44, 0.6)]
    [InlineData(102, -1.5f, 0.44, 0.6)]
    [InlineData(102, 4f)]
    public void Each_skill_strikes_when_and_where_its_motion_does(int skill, float away, params double[] blows)
    {
        PlayerEntity dancer = EnterPlayer(DANCER);
        MonsterEntity ram = EnterRam(new(0, 0, away));
        Assert.True(dancer.UseSkill(skill, 1, -1, false));
        Until(() => dancer.IsStateOn(State.SKILL));
        List<(double Time, long Loss)> losses = Watch(ram, 1.5);
        Assert.Equal(blows.Length, losses.Count);
        for (int i = 0; i < blows.Length; i++)
            Assert.InRange(losses[i].Time, blows[i] - 0.04, blows[i] + 0.07);
        Assert.Equal(State.STAND, dancer.GetCurState());
    }
}
