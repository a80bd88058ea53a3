/*
 * Drives the hero with a simulated key and mouse button, and compares positions before and after.
 * The click aims at his first position, so the second half of Walk needs the first half to have
 * led him away from it.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Journeys;

/// <summary>The player leads his hero by mouse and keys.</summary>
public sealed class HandsJourney : WindowJourney
{
    private HeroEntity mHero = null!;

    [WindowFact]
    public void The_hero_walks_by_keys_and_by_click_and_the_camera_follows() => Walk(isOnline: true);

    [WindowFact]
    public void So_he_does_alone() => Walk(isOnline: false);

    private void Walk(bool isOnline)
    {
        mHero = EnterValley(isOnline);
        Picture($"valley {isOnline}");
        Transform camera = Camera.Main!.Transform;
        Vector3 start = mHero.position, eye = camera.Position;

        Input.Simulate.Press(Key.W, down: true);
        Step();
        Step();
        Assert.True(mHero.IsStateOn(State.RUN));
        Step(30);
        Picture($"walks {isOnline}");
        Input.Simulate.Press(Key.W, down: false);
        Step(3);
        Assert.True(mHero.IsStateOn(State.STAND));
        Assert.True(Vector3.Distance(start, mHero.position) > 2);
        // The camera gets 30 more steps to catch up before its own distance is checked.
        Step(30);
        Assert.True(Vector3.Distance(eye, camera.Position) > 2);

        Vector3 here = mHero.position;
        // Projected only now, because the camera has moved and the start lies at another pixel
        // than before.
        Vector3 way = Camera.Main.WorldToScreen(start);
        Input.Simulate.Mouse(new Vector2(way.X, way.Y));
        Step();
        Input.Simulate.Button(0, down: true);
        Step();
        Input.Simulate.Button(0, down: false);
        // He still stands right after the click, so waiting for STAND alone could end at once.
        Until(() => mHero.IsStateOn(State.RUN), "his way");
        Until(() => mHero.IsStateOn(State.STAND), "its end");
        Picture($"came back {isOnline}");
        Assert.True(Vector3.Distance(start, mHero.position) < 0.3f, $"from {here} to {mHero.position}, not {start}");
    }
}
