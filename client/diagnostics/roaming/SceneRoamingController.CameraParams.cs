using System.Numerics;

public sealed partial class SceneRoamingController
{
    /// <summary>The position of the camera relative to the object that it follows.</summary>
    public struct CameraParams()
    {
        /// <summary>The point that the camera looks at, relative to the object: to the right, up, and forward.</summary>
        public Vector3 offset = Vector3.UnitY;
        /// <summary>
        /// The side from which the camera looks, in degrees: 0 is the negative Z axis, 90 the positive X axis.
        /// </summary>
        public float yawAngle;
        /// <summary>The angle in degrees at which the camera looks down.</summary>
        public float pitchAngle = 38;
        /// <summary>The camera's height above the point that it looks at, in metres.</summary>
        public float viewDistance = 12;
        /// <summary>The vertical field of view in degrees.</summary>
        public float fov = 28;
    }
}
