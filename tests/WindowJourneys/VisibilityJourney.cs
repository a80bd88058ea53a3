using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// In the hollow, rock could hide the hero or the Old Cairn from the player. The test looks at them from many positions and directions.
/// </summary>
public sealed class VisibilityJourney : WindowJourney
{
    /// <summary>Degrees between two directions of the camera, for the usual camera and for the highest one.</summary>
    private const int TURN = 60, HIGH_CAMERA_TURN = 120;
    /// <summary>A pixel counts as the same if no colour channel differs by more than this, of 255.</summary>
    private const int COLOR_TOLERANCE = 24;
    /// <summary>The share of the entities' pixels that must be visible. The others are shadows of the entities on rock.</summary>
    private const float MIN_VISIBLE_SHARE = 0.9f;

    /// <summary>Positions along the wall of the chamber.</summary>
    private static readonly Vector3[] mPositionsAtWall =
        [.. Enumerable.Range(0, 8).Select(i => i * MathF.PI / 4 + 0.4f)
            .Select(angle => new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * 14.2f - 4 * Vector3.UnitZ)];

    /// <summary>Positions within the chamber, at the entrance, and on the ways to both gates.</summary>
    private static readonly Vector3[] mPositionsInside =
        [new(0, 0, 6), new(8, 0, 0), new(-8, 0, -6), new(0, 0, -15), new(-2.5f, 0, 8.5f), new(-10, 0, 12.5f), new(4.5f, 1.5f, -24)];

    private static SceneManager Scene => GlobalContext.sceneManager;

    protected override HostOptions Options => base.Options with { Width = 480, Height = 270 };

    [WindowFact]
    public void Rock_never_hides_the_hero_or_the_Old_Cairn()
    {
        EnterValley(isOnline: false);
        RequestPlaceChange(HOLLOW);
        Until(() => GlobalContext.flowManager.isRunning, "the change of the place");
        WaitForPlace(HOLLOW);
        WaitForWindow("valley");
        Step(60);

        // Only the hero is visible. It must stand still, because its spear could otherwise be inside a rock.
        RunScript("for id in pairs(entities.all) do Kestrun.KxLuaWrapper.RoleHideState(id, id ~= entities.heroId) end");
        RunScript("Kestrun.KxLuaWrapper.PauseSM(entities.heroId, true)");
        // Without its squire, the Old Cairn doesn't notice the hero. The squire begins when the variable is set.
        RunScript("""
            local routines, squire = require('routines'), require('hollow.squire')
            local step = squire.step
            squire.step = function()
                while not canFightBegin do routines.wait() end
                squire.step = step
            end
            """);
        CheckVisibility([.. mPositionsInside, .. mPositionsAtWall], TURN);
        SetCameraHeight(isHigh: true);
        CheckVisibility(mPositionsInside, HIGH_CAMERA_TURN);
        SetCameraHeight(isHigh: false);

        RunScript("canFightBegin = true");
        MoveHero(Vector3.Zero);
        Until(() => IsShown("valley/guardian"), "the Old Cairn");
        Step(90);
        // Nobody may move, because the test compares several pictures of the same moment.
        RunScript("""
            require('hollow.cairn').step = function() end
            require('hollow.squire').step = function() end
            """);
        Step(150);
        // Now the hero and the Old Cairn are visible.
        RunScript("""
            for id, entity in pairs(entities.all) do
                Kestrun.KxLuaWrapper.RoleHideState(id, id ~= entities.heroId and not entity.isGuardian)
            end
            """);
        CheckVisibility(mPositionsAtWall, TURN);
        SetCameraHeight(isHigh: true);
        CheckVisibility([.. mPositionsInside, .. mPositionsAtWall], HIGH_CAMERA_TURN);
    }

    private static void RunScript(string script) => HeroControl.RunScript($"local entities = require('entities') {script}");

    private static void MoveHero(Vector3 position) => KxLuaWrapper.RolePosition(Scene.GetHeroID(), position.X, position.Y, position.Z);

    /// <summary>Moves the camera as far away and as high as the player can, or back to where it is at first.</summary>
    private static void SetCameraHeight(bool isHigh) => RunScript(isHigh
        ? "local camera = require('play.camera') camera.turn(0, -400) camera.zoom(-5)"
        : "local camera = require('play.camera') camera.turn(0, 240) camera.zoom(3)");

    /// <summary>Puts the hero to each position, and turns the camera around it.</summary>
    /// <param name="turn">Degrees between two directions.</param>
    private void CheckVisibility(Vector3[] positions, int turn)
    {
        const int PIXELS_PER_DEGREE = 4;
        Transform camera = Camera.Main!.Transform;
        var faults = new List<string>();
        Engine.WindowImage.DrawInterval = int.MaxValue;
        foreach (Vector3 position in positions)
        {
            MoveHero(position);
            for (int angle = 0; angle < 360; angle += turn)
            {
                // The hero must not be defeated.
                Scene.GetHeroData()!.coreProp.SetProp(Data.PropDefine.hp, 1000);
                RunScript($"require('play.camera').turn({turn * PIXELS_PER_DEGREE}, 0)");
                Step(3, 0.3f);
                float visibleShare = GetVisibleShare();
                if (visibleShare >= MIN_VISIBLE_SHARE)
                    continue;
                faults.Add($"{visibleShare:P0} at {position}, looking to {camera.LocalEulerAngles.Y:F0} degrees");
                Draw();
                SavePicture($"hidden {faults.Count}");
                Engine.WindowImage.DrawInterval = int.MaxValue;
            }
        }
        Assert.True(faults.Count == 0, string.Join("\n", faults));
    }

    /// <summary>
    /// Returns the share of the entities' pixels that rock doesn't hide. Compares the usual picture with one without rock, and finds the
    /// entities by a third one without rock and entities.
    /// </summary>
    private float GetVisibleShare()
    {
        Camera camera = Camera.Main!;
        int layers = camera.CullingMask;
        SceneObject[] rock = [.. FindRock()];
        Color32[] usual = Draw();
        SetActive(rock, false);
        Color32[] withoutRock = Draw();
        camera.CullingMask &= ~(1 << Layers.IndexOf("Entity"));
        Color32[] empty = Draw();
        camera.CullingMask = layers;
        SetActive(rock, true);

        int entityPixels = 0, visiblePixels = 0, width = Screen.Width;
        for (int i = width; i < usual.Length - width; i++)
        {
            // Pixels at the edge of an entity are a mixture with the background, so only those count that have the entity all around.
            bool isInEntity = IsEntity(i) && IsEntity(i - 1) && IsEntity(i + 1) && IsEntity(i - width) && IsEntity(i + width);
            if (!isInEntity)
                continue;
            entityPixels++;
            if (GetDifference(usual[i], withoutRock[i]) < COLOR_TOLERANCE)
                visiblePixels++;
        }
        return (float)visiblePixels / entityPixels;

        bool IsEntity(int i) => GetDifference(withoutRock[i], empty[i]) > COLOR_TOLERANCE;
    }

    /// <summary>Returns all visible parts of the hollow except the ground.</summary>
    private static IEnumerable<SceneObject> FindRock()
    {
        Transform hollow = SceneObject.Find("map/hollow")!.Transform;
        return Enumerable.Range(0, hollow.ChildCount).Select(i => hollow.GetChild(i).SceneObject)
            .Where(part => part.ActiveSelf && part.Name is not ("floor" or "stairs"));
    }

    private static void SetActive(SceneObject[] parts, bool isActive) => Array.ForEach(parts, part => part.SetActive(isActive));

    /// <summary>Draws a frame in which no time passes, and returns its pixels.</summary>
    private Color32[] Draw()
    {
        Engine.WindowImage.DrawInterval = 1;
        Host.Step(0);
        Engine.WindowImage.DrawInterval = int.MaxValue;
        return Screen.ReadPixels();
    }

    /// <summary>Returns the difference of the colour channel that differs most.</summary>
    private static int GetDifference(Color32 a, Color32 b) =>
        Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));
}
