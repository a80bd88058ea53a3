using System.Numerics;

public sealed partial class SceneRoamingController
{
    /// <summary>From where the camera looks at whoever walks.</summary>
    public struct CameraParams()
    {
        /// <summary>What it looks at: to his right, up, and ahead of him.</summary>
        public Vector3 offset = Vector3.UnitY;
        /// <summary>The side from which it looks, in degrees: 0 from -z, 90 from x.</summary>
        public float yawAngle;
        /// <summary>How steeply it looks down, in degrees.</summary>
        public float pitchAngle = 38;
        /// <summary>How high it stands above what it looks at.</summary>
        public float viewDistance = 12;
        /// <summary>In degrees, from bottom to top.</summary>
        public float fov = 28;
    }
}
