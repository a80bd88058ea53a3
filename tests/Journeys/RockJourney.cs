/*
 * Checks that the hollow's hall gets back both its parts and their materials when the connection
 * breaks while it is open to the camera. The test notes the materials first, opens the hall by
 * moving the hero and turning the camera, drops the connection, and compares after the return.
 */
using System.Numerics;
using Engine;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>The hollow's rock, part of which isn't there while the camera looks in from outside.</summary>
public sealed class RockJourney : GameJourney
{
    [Fact]
    public void Its_walls_are_there_again_after_a_lost_connection()
    {
        Start();
        EnterFromLogin();
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        UntilThere(HOLLOW);
        MeshRenderer[] walls = [.. FindHall().Select(part => part.GetComponent<MeshRenderer>()!)];
        Material?[] looks = [.. walls.Select(wall => wall.SharedMaterial)];
        GoTo(7);
        Turn(90);
        Until(IsHallOpen, "a view from outside");
        GlobalContext.networkManager.GiveUp();
        var player = new Wanderer(Until, seed: 1);
        bool hasLeft = false;
        // Having been unfree once is required, or the wait could end at once, before the loss has
        // any effect.
        Until(() =>
        {
            player.Answer();
            hasLeft |= !Wanderer.IsFree;
            return hasLeft && Wanderer.IsFree && GlobalContext.networkManager.IsConnected();
        }, "the way back");
        Assert.Equal(HOLLOW, Place);
        GoTo(0);
        // Active parts alone don't suffice: each renderer noted at the start must have its earlier
        // material.
        Until(() => !IsHallOpen() && walls.Select(wall => wall.SharedMaterial).SequenceEqual(looks), "the hall's walls");
    }

    private static void GoTo(float aside) => Hands.Hero.UpdateToPoint(new Vector3(aside, 0, 25));

    /// <summary>
    /// One inactive part is enough, so the negation means that none is hidden.
    /// </summary>
    private static bool IsHallOpen() => FindHall().Any(part => !part.ActiveSelf);

    private static IEnumerable<SceneObject> FindHall()
    {
        Transform all = SceneObject.Find("map/hollow")!.Transform;
        return Enumerable.Range(0, all.ChildCount).Select(i => all.GetChild(i).SceneObject)
            .Where(part => part.Name.StartsWith("hall", StringComparison.Ordinal));
    }

    /// <summary>
    /// Turn(90) runs "turn(90 * 4, 0)", so Lua passes 360.
    /// </summary>
    private static void Turn(int yaw) =>
        Assert.True(GlobalContext.luaManager.Machine!.Run($"require('play.camera').turn({yaw} * 4, 0)"));
}
