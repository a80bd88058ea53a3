using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <content>One object in the scene's list, and its current state.</content>
public sealed partial class SpriteMgr
{
    /// <summary>The lowest quality at which an object is shown.</summary>
    public enum QualityType { Low = 0, Mid = 1, High = 2 }

    /// <param name="goPath">The object's path in the scene's hierarchy, including its own name.</param>
    public sealed class SceneGOInfoExt(SceneGoInfo info, string goPath)
    {
        private const string HIGH_GO_PREFIX = "map/high";
        private const string MID_GO_PREFIX = "map/mid";

        public readonly SceneGoInfo info = info;
        public readonly string goPath = goPath;
        /// <summary>The path of the object's template, in the client's standard form.</summary>
        public readonly string prefab = CommonHelper.StandardizePath(info.prefab ?? "");
        public readonly QualityType quality =
            goPath.Contains(HIGH_GO_PREFIX) ? QualityType.High :
            goPath.Contains(MID_GO_PREFIX) ? QualityType.Mid : QualityType.Low;
        public readonly ChunkRect chunkRect =
            CalcBoundChunkRect(MathHelper.ToVector3(info.boundsPos), MathHelper.ToVector3(info.boundsSize));

        public SceneObject? go;
        public List<Renderer> renderers = [];
        public bool useCameraDepth;
        /// <summary>True if the object is needed, so it is either loaded or in the queue.</summary>
        public bool loadedOrInLoadList;
    }
}
