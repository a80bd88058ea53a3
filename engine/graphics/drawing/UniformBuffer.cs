/*
 * Owns one GPU buffer, refills it with the camera block on each Write and binds it to the index
 * ShaderProgram.CAMERA_BLOCK, where shader programs can read it.
 */
namespace Engine;

/// <summary>The <see cref="CameraBlock"/> on the GPU.</summary>
internal sealed unsafe class UniformBuffer : GpuResource
{
    private readonly uint mName;

    public UniformBuffer()
    {
        uint name;
        GL.GenBuffers(1, &name);
        mName = name;
    }

    public void Write(in CameraBlock block)
    {
        GL.BindBuffer(GL.UNIFORM_BUFFER, mName);
        // BufferData replaces the whole storage, so draws still pending keep the old values.
        fixed (CameraBlock* start = &block)
            GL.BufferData(GL.UNIFORM_BUFFER, sizeof(CameraBlock), start, GL.STREAM_DRAW);
        GL.BindBufferBase(GL.UNIFORM_BUFFER, ShaderProgram.CAMERA_BLOCK, mName);
    }

    protected override void Delete()
    {
        uint name = mName;
        GL.DeleteBuffers(1, &name);
    }
}
