using Engine;
using Kestrun.Config;

namespace Kestrun;

/// <content>A thing of the list, and what has become of it.</content>
public sealed partial class SpriteMgr
{
    /// <summary>The quality from which on a thing is shown.</summary>
    public enum QualityType { Low = 0, Mid = 1, High = 2 }

    /// <param name="goPath">Where it stands in the scene's tree, with its own name at the end.</param>
    public sealed class SceneGOInfoExt(SceneGoInfo info, string goPath)
    {
        private const string HIGH_GO_PREFIX = "map/high";
        private const string MID_GO_PREFIX = "map/mid";

        public readonly SceneGoInfo info = info;
        public readonly string goPath = goPath;
        /// <summary>As files are called here, whoever wrote the list.</summary>
        public readonly string prefab = CommonHelper.StandardizePath(info.prefab ?? "");
        public readonly QualityType quality =
            goPath.Contains(HIGH_GO_PREFIX) ? QualityType.High :
            goPath.Contains(MID_GO_PREFIX) ? QualityType.Mid : QualityType.Low;
        public readonly ChunkRect chunkRect =
            CalcBoundChunkRect(MathHelper.ToVector3(info.boundsPos), MathHelper.ToVector3(info.boundsSize));

        public SceneObject? go;
        public List<Renderer> renderers = [];
        public bool useCameraDepth;
        /// <summary>One of its chunks is needed, and has seen to it.</summary>
        public bool loadedOrInLoadList;
    }
}
