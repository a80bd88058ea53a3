using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>What the player sees of himself and of his foe in the hollow, wherever he stands and however he turns the camera.</summary>
public sealed class VisibilityJourney : WindowJourney
{
    /// <summary>Degrees from one look to the next: along the ground, and from as high above as the player can get.</summary>
    private const int TURN = 60, HIGH_TURN = 120;
    /// <summary>By so much a colour may differ where nothing stands before it.</summary>
    private const int NEAR = 24;
    /// <summary>Such a part of somebody is seen at least: the rest are the shades that he throws on stones.</summary>
    private const float WHOLE = 0.9f;

    /// <summary>Along the floor's rim.</summary>
    private static readonly Vector3[] mRound =
        [.. Enumerable.Range(0, 8).Select(i => i * MathF.PI / 4 + 0.4f)
            .Select(turn => new Vector3(MathF.Sin(turn), 0, MathF.Cos(turn)) * 14.2f - 4 * Vector3.UnitZ)];

    /// <summary>Within it, where one arrives, and on the ways to both rings.</summary>
    private static readonly Vector3[] mInside =
        [new(0, 0, 6), new(8, 0, 0), new(-8, 0, -6), new(0, 0, -15), new(-2.5f, 0, 8.5f), new(-10, 0, 12.5f), new(4.5f, 1.5f, -24)];

    private static SceneManager Scene => GlobalContext.sceneManager;

    protected override HostOptions Options => base.Options with { Width = 480, Height = 270 };

    [WindowFact]
    public void Nothing_stands_before_him_or_his_foe_in_the_hollow()
    {
        EnterValley(isOnline: false);
        KxLuaHelper.DoSchemeChangeScene(HOLLOW, 0, 0, 0, 0);
        Until(() => GlobalContext.flowManager.isRunning, "the way");
        WaitForPlace(HOLLOW);
        WaitForWindow("valley");
        Step(60);
        Run("for id in pairs(entities.all) do Kestrun.KxLuaWrapper.RoleHideState(id, id ~= entities.heroId) end");
        // Who whiles away the time may hold his spear into a stone beside him.
        Run("Kestrun.KxLuaWrapper.PauseSM(entities.heroId, true)");
        // And the Old Cairn hears nobody until it is to fight.
        Run("""
            local routines, squire = require('routines'), require('hollow.squire')
            local step = squire.step
            squire.step = function()
                while not isHeard do routines.wait() end
                squire.step = step
            end
            """);
        LookAround([.. mInside, .. mRound], TURN);
        LookFrom(high: true);
        LookAround(mInside, HIGH_TURN);
        LookFrom(high: false);

        Run("isHeard = true");
        GoTo(new(0, 0, 0));
        Until(() => SceneObject.Find("Windows/valley/guardian").OrNull()?.ActiveInHierarchy == true, "the Old Cairn");
        Step(90);
        // The fight stands still, so that each picture shows the same.
        Run("""
            require('hollow.cairn').step = function() end
            require('hollow.squire').step = function() end
            """);
        Step(150);
        Run("""
            for id, entity in pairs(entities.all) do
                Kestrun.KxLuaWrapper.RoleHideState(id, id ~= entities.heroId and not entity.isGuardian)
            end
            """);
        LookAround(mRound, TURN);
        LookFrom(high: true);
        LookAround([.. mInside, .. mRound], HIGH_TURN);
    }

    private static void Run(string script) =>
        Assert.True(GlobalContext.luaManager.Machine!.Run($"local entities = require('entities') {script}"));

    private static void GoTo(Vector3 spot) => KxLuaWrapper.RolePosition(Scene.GetHeroID(), spot.X, spot.Y, spot.Z);

    /// <summary>As far away and as steeply as the player can, or as he comes there.</summary>
    private static void LookFrom(bool high) => Run($"local camera = require('play.camera') {(high
        ? "camera.turn(0, -400) camera.zoom(-5)"
        : "camera.turn(0, 240) camera.zoom(3)")}");

    private void LookAround(Vector3[] spots, int step)
    {
        Transform eye = Camera.Main!.Transform;
        var hidden = new List<string>();
        Engine.WindowImage.DrawInterval = int.MaxValue;
        foreach (Vector3 spot in spots)
        {
            GoTo(spot);
            for (int turn = 0; turn < 360; turn += step)
            {
                // Whoever fights there mustn't end it.
                Scene.GetHeroData()!.coreProp.SetProp(Data.PropDefine.hp, 1000);
                Run($"require('play.camera').turn({step} * 4, 0)");
                Step(3, 0.3f);
                float part = FindSeenPart();
                if (part >= WHOLE)
                    continue;
                hidden.Add($"{part:P0} at {spot}, looking to {eye.LocalEulerAngles.Y:F0} degrees");
                Draw();
                SavePicture($"hidden {hidden.Count}");
                Engine.WindowImage.DrawInterval = int.MaxValue;
            }
        }
        Assert.True(hidden.Count == 0, string.Join("\n", hidden));
    }

    /// <summary>Of all beings in the picture, compared with a picture in which only the ground is there besides.</summary>
    private float FindSeenPart()
    {
        Camera eye = Camera.Main!;
        int layers = eye.CullingMask;
        SceneObject[] rock = [.. FindRock()];
        Color32[] seen = Draw();
        Show(rock, false);
        Color32[] bare = Draw();
        eye.CullingMask &= ~(1 << Layers.IndexOf("Entity"));
        Color32[] empty = Draw();
        eye.CullingMask = layers;
        Show(rock, true);

        int all = 0, same = 0, width = Screen.Width;
        for (int i = width; i < seen.Length - width; i++)
        {
            // Edges are smoothed.
            if (!IsBody(i - 1) || !IsBody(i) || !IsBody(i + 1) || !IsBody(i - width) || !IsBody(i + width))
                continue;
            all++;
            if (Differ(seen[i], bare[i]) < NEAR)
                same++;
        }
        return (float)same / all;

        bool IsBody(int i) => Differ(bare[i], empty[i]) > NEAR;
    }

    /// <summary>All of it that is there, but the ground.</summary>
    private static IEnumerable<SceneObject> FindRock()
    {
        Transform all = SceneObject.Find("map/hollow")!.Transform;
        return Enumerable.Range(0, all.ChildCount).Select(i => all.GetChild(i).SceneObject)
            .Where(part => part.ActiveSelf && part.Name is not ("floor" or "stairs"));
    }

    private static void Show(SceneObject[] rock, bool isShown) => Array.ForEach(rock, part => part.SetActive(isShown));

    private Color32[] Draw()
    {
        Engine.WindowImage.DrawInterval = 1;
        Host.Step(0);
        Engine.WindowImage.DrawInterval = int.MaxValue;
        return Screen.ReadPixels();
    }

    private static int Differ(Color32 a, Color32 b) => Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));
}
