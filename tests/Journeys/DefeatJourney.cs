/*
 * Plays a defeat through the real client: the hero enters from the login, walks to a beast, fights
 * it until he falls, and clicks the button to get up. Until waits for each state before the next
 * step relies on it.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>A hero falls, and gets up at the shrine.</summary>
public sealed class DefeatJourney : GameJourney
{
    private const int CAIRN = 23;
    private const int LUNGE = 101;

    private static readonly Vector3 mShrine = new(-9, 0.6f, 19);

    /// <summary>
    /// Looked up anew at each use, so the conditions below see the current data.
    /// </summary>
    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroData Own => Scene.GetHeroData()!;

    [Theory]
    [InlineData(true)]
    public void Who_falls_gets_up_at_the_shrine(bool isOnline)
    {
        GlobalConstant.IS_NETWORK = isOnline;
        Start();
        EnterFromLogin();
        HeroEntity? hero = null;
        FightData? cairn = null;
        Until(() => (hero = Scene.GetObjectById<HeroEntity>(Own.id)) is not null, "the hero");
        hero!.MoveToPoint(new Vector3(-18, 0.5f, 0), false, false);
        // Beasts are found only around the hero's position, hence the walk first.
        Until(() =>
        {
            cairn = Own.GetPosData().GetAroundList(0).Select(id => Scene.GetEntityData(id)).OfType<FightData>()
                .FirstOrDefault(beast => beast.coreData.configID == CAIRN);
            return cairn is not null && hero.IsStateOn(State.STAND);
        }, "the cairn");
        Until(() =>
        {
            // The beast may move, so the distance is checked each time. A new skill starts only
            // from standing or running, which leaves a running one undisturbed.
            if (Vector3.Distance(hero.position, cairn!.coreData.position) > 2)
                hero.MoveToPoint(cairn.coreData.position, false, false);
            else if (hero.IsStateOn(State.STAND) || hero.IsStateOn(State.RUN))
                hero.UseSkill(LUNGE, 1, cairn.id, false);
            return Own.isDead;
        }, "his fall");
        SceneObject? button = null;
        // The button may not exist yet, and then the condition is simply false.
        Until(() => (button = SceneObject.Find("Windows/valley/defeat/getUp")).OrNull()?.ActiveInHierarchy == true, "his rest");
        Click(button!);
        Until(() => !Own.isDead && !Own.IsSoulState() && Vector3.Distance(hero.position, mShrine) < 1, "his new start");
        Assert.Equal(Own.propertyData.GetLongProp(PropDefine.hpMax), Own.propertyData.GetLongProp(PropDefine.hp));
        Until(() => !button!.ActiveInHierarchy, "the end of the message");
    }
}
