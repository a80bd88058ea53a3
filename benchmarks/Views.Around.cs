using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Game;
using Kestrun.Journeys;

namespace Kestrun.Benchmarks;

/// <summary>
/// Images for checking how the scenes look from all positions that a player can reach: next to cliffs, trees, walls, gates
/// and water, and along the border. At each spot the camera turns once around the hero. "views 0 around FOLDER" creates
/// the images of all spots in the valley, and "views 2 around FOLDER" only those of the second spot. With "around,hollow"
/// the images show the hollow.
/// </summary>
internal sealed partial class Views
{
    private const int IMAGES_PER_TURN = 8;
    /// <summary>The time in seconds until the camera has stopped after a movement, and the frames that it is divided into.</summary>
    private const float CAMERA_TIME = 4;
    private const int CAMERA_FRAMES = 20;

    private static readonly (string name, float x, float z)[] mSpots =
    [
        ("foot", 10, 1), ("foot", 12.2f, -4), ("foot", 12.4f, 3.5f), ("foot", 12.6f, 9), ("foot", 14, 16), ("foot", 17, 22),
        ("edge", 15.6f, -2), ("edge", 15.4f, 6), ("edge", 15.4f, -7), ("edge", 14.6f, -15), ("edge", 17, -21), ("edge", 17, 13),
        ("ridge", 20, -2), ("ridge", 25, -22), ("ridge", 22.5f, -12.5f), ("ridge", 31, -15), ("ridge", 31.3f, 2), ("ridge", 24, 10),
        ("border", 31, 16), ("border", 30, 34), ("border", 14, 34), ("border", 1, 34), ("border", -4.5f, 34.5f), ("border", -16, 34),
        ("border", -31, 34), ("border", -31.5f, 15), ("border", -31.5f, 0), ("border", -31, -13),
        ("wall", -26, -18), ("wall", -18, -19), ("wall", -12, -19), ("road", -8.2f, -18.5f), ("shore", -4, -17),
        ("shore", -1, -12), ("water", 0.2f, -7), ("water", 5, -4.5f), ("water", 9.6f, -4.6f), ("water", 0.5f, -10),
        ("cairn", -18.5f, -1.2f), ("cairn", -22, -8.5f), ("cairn", -16.5f, -5), ("cairn", -25.5f, 0),
        ("stone", -5, -3.6f), ("stone", -10.4f, 14.6f), ("trees", -18, -13.5f), ("trees", -27, 8), ("trees", -22, 25), ("trees", 10, 28),
    ];

    private static readonly (string name, float x, float z)[] mHollowSpots =
    [
        ("arrival", -2.5f, 8.5f), ("bridge", -7, 9.5f), ("south", -7, 14), ("middle", 0, 0), ("middle", 0, -11), ("stairs", 4.5f, -17.5f),
        ("north", 4.5f, -23), ("rim", 0, 10.2f), ("rim", 7, 8.3f), ("rim", 12.5f, 3), ("rim", 14.2f, -5), ("rim", 11, -13),
        ("rim", -2, -18), ("rim", -7.5f, -16), ("rim", -12, -11.5f), ("rim", -14.2f, -3), ("rim", -11.8f, 4),
    ];

    /// <summary>
    /// The positions of the camera: the angle in degrees by which it looks down, and its distance from the hero in metres.
    /// </summary>
    private static readonly (string name, float pitch, float distance)[] mCameraPositions =
        [("usual", 15, 7.8f), ("low", -4, 10), ("high", 50, 14), ("near", 8, 3.5f)];

    private void CaptureSpots((string name, float x, float z)[] spots)
    {
        // First move the camera to the lowest angle and the shortest distance, and from there to the given ones.
        HeroControl.RunScript("""
            local camera = require('play.camera')
            function look(turn, pitch, distance)
                camera.turn(turn * 4, 1000)
                camera.turn(0, (-8 - pitch) * 4)
                camera.zoom(20)
                camera.zoom(math.log(distance / 2.5) / math.log(0.88))
            end
            """);
        // Here the number of frames is the number of a spot, or 0 for all spots.
        for (int i = 0; i < spots.Length; i++)
            if (mFrames == 0 || mFrames == i + 1)
                CaptureSpot(i + 1, spots[i].name, spots[i].x, spots[i].z);
        Engine.WindowImage.DrawInterval = 1;
    }

    private void CaptureSpot(int number, string name, float x, float z)
    {
        Physics.Raycast(new Ray(new(x, 30, z), -Vector3.UnitY), out RayHit ground, 60, Layers.Mask("GroundNormal"));
        Hero.UpdateToPoint(new(x, ground.Point.Y, z));
        // Only draw the frames that are saved.
        Engine.WindowImage.DrawInterval = int.MaxValue;
        RunFrames(40);
        SceneObject.Find("Windows").OrNull()?.SetActive(false);
        foreach ((string cameraName, float pitch, float distance) in mCameraPositions)
        {
            for (int image = 0; image < IMAGES_PER_TURN; image++)
            {
                HeroControl.RunScript(string.Create(CultureInfo.InvariantCulture, $"look({360f / IMAGES_PER_TURN}, {pitch}, {distance})"));
                // Heal the hero, so that no monster can defeat it.
                Scene.GetHeroData()!.coreProp.SetProp(PropDefine.hp, 1000L);
                for (int frame = 0; frame < CAMERA_FRAMES; frame++)
                    mHost.Step(CAMERA_TIME / CAMERA_FRAMES);
                SaveImage($"{number:D2}-{name}-{cameraName}-{image}");
            }
        }
    }
}
