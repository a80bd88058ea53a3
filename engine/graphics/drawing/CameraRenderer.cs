namespace Engine;

/// <summary>Draws the scene for cameras, and calls the rendering hooks of the behaviours on their objects.</summary>
internal static class CameraRenderer
{
    /// <summary>The depth buffer of the textures that cameras draw into before they copy the image to their target.</summary>
    private const int DEPTH_BITS = 24;

    private static readonly List<Camera> mCameras = [];
    /// <summary>Empty lists for the hooks of the next cameras.</summary>
    private static readonly Stack<List<Behaviour>> mHookLists = new();
    private static readonly DrawList mList = new();
    private static readonly DepthTexture mDepthTexture = new();
    private static readonly int mDepthTextureId = PropertyIds.GetId("_CameraDepthTexture");
    private static UniformBuffer? mBlock;
    private static CameraBlock mBlockInUse;

    /// <summary>
    /// The camera that is currently drawing, and its values for shaders. The camera is null if none is drawing.
    /// </summary>
    public static Camera? Current { get; private set; }
    public static CameraBlock CurrentBlock { get; private set; }

    /// <summary>The shader features that the current view needs; see <see cref="Engine.ShaderFeatures"/>.</summary>
    public static uint Features { get; private set; }

    /// <summary>Draws all enabled cameras in the order of their depth.</summary>
    public static void DrawAll()
    {
        Gpu.BeginFrame();
        RenderTexture.TrimPool();
        Renderers.BeginFrame();

        mCameras.Clear();
        Camera.FindEnabled(mCameras);
        SortByDepth(mCameras);
        // After the window has grown, its depth buffer has undefined values. They could hide what is drawn there.
        DrawTarget.Set(null);
        DrawTarget.Clear(depth: true, color: mCameras.Count == 0, Color.Black);
        foreach (Camera camera in mCameras)
            if (camera.IsActiveAndEnabled)
                Draw(camera);
        DrawTarget.Set(null);
    }

    /// <summary>
    /// Adds everything that decides what the cameras draw to a hash, so that a frame with the same hash doesn't have to
    /// be drawn again. Returns false if this isn't possible: a sky, a renderer in view or a rendering hook may change
    /// the image at any time.
    /// </summary>
    public static bool TryAddToFrameHash(ref HashCode hash)
    {
        const HookKind HOOKS = HookKind.BeforeRender | HookKind.AfterRender | HookKind.Image;

        // If the hash is the same as in the last frame, the old image stays on the screen. So the hash must change with
        // the image. That isn't certain if the camera shows a sky or any object, or if a hook draws something.
        mCameras.Clear();
        Camera.FindEnabled(mCameras);
        foreach (Camera camera in mCameras)
        {
            if (camera.Clear == ClearMode.Sky || Renderers.IsAnyInView(camera))
                return false;
            foreach (Component component in camera.SceneObject.Components)
            {
                bool hasHook = component is Behaviour { IsActiveAndEnabled: true } behaviour && (behaviour.OverriddenHooks & HOOKS) != 0;
                if (hasHook)
                    return false;
            }
            hash.Add(camera.InstanceId);
            hash.Add(camera.Depth);
            hash.Add((int)camera.Clear);
            hash.Add(camera.Background);
            hash.Add(camera.PixelArea);
            RenderTexture? target = camera.Target;
            hash.Add(target is null ? 0 : target.InstanceId);
        }
        return true;
    }

    /// <summary>Draws what a camera sees, and calls the rendering hooks on its object.</summary>
    /// <param name="replacement">
    /// The shader that replaces the objects' own shaders; null to keep them. If a tag is given, only objects whose own
    /// shader has the same value for this tag as the replacement are drawn.
    /// </param>
    public static void Draw(Camera camera, Shader? replacement = null, string tag = "")
    {
        // A hook of one camera can let another one draw, so restore these values afterwards.
        Camera? outerCamera = Current;
        CameraBlock outerBlock = CurrentBlock;
        List<Behaviour> hooks = mHookLists.TryPop(out List<Behaviour>? pooled) ? pooled : [];
        camera.SceneObject.GetComponents(hooks);
        try
        {
            Current = camera;
            CallHooks(hooks, HookKind.BeforeRender, camera);
            DrawScene(camera, hooks, replacement, tag);
        }
        catch (Exception e)
        {
            Log.Exception(e);
        }
        finally
        {
            hooks.Clear();
            mHookLists.Push(hooks);
            Current = outerCamera;
            CurrentBlock = outerBlock;
        }
    }

    /// <summary>
    /// Draws a triangle with each material into a hidden texture. Some drivers prepare a shader only when it is first
    /// used, which takes longer than a frame.
    /// </summary>
    public static void PrepareShaders(Camera camera)
    {
        if (!Gpu.IsReady)
            return;
        // This texture must have the same format as the one for normal frames, because drivers prepare shaders for a
        // format.
        RenderTexture texture = RenderTexture.GetTemporary(
            camera.PixelWidth, camera.PixelHeight, DEPTH_BITS, highRange: false, isSmooth: true);
        Light? sun = ShadowMap.FindLight(camera);
        var block = CameraBlock.Create(camera, camera.View, camera.Projection, texture.Width, texture.Height, sun);
        ShadowMap.Prepare(camera, sun, ref block);
        // Without a frustum, the list contains all objects, also those that the camera doesn't see yet.
        mList.Begin(eye: default, forward: Vector3.UnitZ, orthographic: true);
        Renderers.MarkAndCollectVisible(camera, frustum: null, mList);
        mList.Sort();
        DrawTarget.Set(texture);
        SetCameraBlock(block);
        mList.Upload();
        mList.DrawOneTrianglePerMaterial();
        RenderTexture.ReturnTemporary(texture);
    }

    /// <summary>Sends the camera's position, the lights and other common values to the shaders.</summary>
    public static void SetCameraBlock(in CameraBlock block)
    {
        if (mBlock is null or { IsLost: true })
            mBlock = new UniformBuffer();
        mBlock.Write(block);
        mBlockInUse = block;
        Features = Engine.ShaderFeatures.GetForView(block);
    }

    /// <summary>Returns the directional lights that shine on a layer in the current view.</summary>
    public static Suns GetSuns(int layer) => mBlockInUse.GetSuns(layer);

    /// <summary>Marks the renderers in view as visible. If a list is given, also collects and sorts what to draw.</summary>
    /// <param name="imageHeight">
    /// The height of the image in pixels, which decides how many triangles skinned meshes need; 0 for all triangles.
    /// </param>
    /// <param name="partProjection">A projection that shows only the part of the image to draw; null for the whole image.</param>
    public static void MarkAndCollectVisible(Camera camera, in Matrix4x4 view, in Matrix4x4 projection, DrawList? list,
        Shader? replacement = null, string tag = "", int imageHeight = 0, in Matrix4x4? partProjection = null)
    {
        Matrix4x4.Invert(view, out Matrix4x4 toWorld);
        // In its own space, the camera looks along the negative z axis.
        var forward = new Vector3(-toWorld.M31, -toWorld.M32, -toWorld.M33);
        var wholeView = new Frustum(view * projection);
        Frustum? drawnPart = partProjection is { } matrix ? new Frustum(view * matrix) : null;
        list?.Begin(eye: toWorld.Translation, forward, orthographic: projection.M34 == 0, replacement, tag,
            view: drawnPart ?? wholeView, pixelsPerMetre: projection.M22 * imageHeight / 2);
        // Renderers outside the drawn part still count as visible.
        Renderers.MarkAndCollectVisible(camera, wholeView, list, drawnPart);
        if (camera.Clear == ClearMode.Sky)
            list?.Add(Graphics.FullTargetQuad, submesh: 0, Graphics.SkyOrDefault, Matrix4x4.Identity);
        list?.Sort();
    }

    private static void DrawScene(Camera camera, List<Behaviour> hooks, Shader? replacement, string tag)
    {
        // Read the camera's settings only now, because a hook before rendering may have changed them.
        RenderTexture? target = camera.Target;
        Rect area = camera.PixelArea;
        bool hasImageHooks = FindNextHook(hooks, HookKind.Image, from: 0) >= 0;
        // Only image hooks blur the image, so without them the divisor has no effect.
        bool isBlurred = hasImageHooks && camera.ResolutionDivisor > 1;

        // Decide how edges are smoothed: by multisampling, after drawing, or not at all.
        bool hasSmoothEdges = ClearsColor(camera) && Graphics.Samples > 1 && target is null or { IsSmooth: true };
        bool coversTarget = target != null && area.Size == new Vector2(target.Width, target.Height);
        // An image with a transparent background isn't multisampled, because this would mix the colours at an outline
        // with the colour of the background.
        bool isTransparent = coversTarget && camera is { Clear: ClearMode.Color, Background.A: 0 };
        // Changing the number of samples clears the target. This does no harm if the camera covers and clears the whole
        // target anyway.
        if (coversTarget && ClearsColor(camera))
            target!.SetMultisampling(!isTransparent);
        bool isSmoothedAfterwards = hasSmoothEdges
            && (isTransparent || Graphics.IsSmoothedAfterDrawing((int)area.Width, (int)area.Height));

        // Choose the resolution.
        float resolution = 1;
        if (isSmoothedAfterwards && target is null)
            resolution = Graphics.Fineness * Graphics.GetMaxResolutionFactor(area.Width, area.Height);
        if (isBlurred)
            resolution = Math.Min(resolution, 1f / camera.ResolutionDivisor);
        int width = (int)(area.Width * resolution), height = (int)(area.Height * resolution);

        // Find what is in view. A blurred image may be updated strip by strip, and then only one strip is drawn now. Read
        // Gpu.IsReady before Gpu.IsSoftware, because the first access to IsReady also sets IsSoftware.
        bool hasShadows = Gpu.IsReady && replacement is null && !isBlurred;
        bool drawsStrips = isBlurred && Gpu.IsSoftware && ClearsColor(camera);
        if (!isBlurred)
            StripImage.Release(camera);
        StripImage? stripImage = drawsStrips ? StripImage.GetOrCreate(camera) : null;
        Rect? strip = PrepareViewAndGetStrip(camera, replacement, tag, width, height, hasShadows, stripImage);

        // Decide whether to draw straight into the target, or into another texture that is copied to the target
        // afterwards. The window has no smooth edges, and shaders can't read its depth. A list with only one part doesn't
        // need them, because this part is a rectangle that shows a finished image.
        bool needsDepth = camera.DepthTexture || mList.Count > 1;
        bool windowIsTooSimple = target is null && needsDepth && (camera.DepthTexture || hasSmoothEdges);
        bool isIndirect = hasImageHooks || windowIsTooSimple;
        RenderTexture? texture = target;
        Rect textureArea = area;
        if (!isIndirect)
        {
            // The camera draws straight into its target, so the resolution that was chosen above doesn't apply.
            CurrentBlock = CurrentBlock with { Screen = CameraBlock.CreateScreenVector((int)area.Width, (int)area.Height) };
        }
        else if (stripImage is not null)
        {
            texture = stripImage.Texture;
            textureArea = new Rect(0, 0, width, height);
        }
        else
        {
            bool isMultisampled = needsDepth && resolution == 1 && !isTransparent;
            int depthBits = needsDepth ? DEPTH_BITS : 0;
            texture = RenderTexture.GetTemporary(width, height, depthBits, highRange: false, isMultisampled);
            textureArea = new Rect(0, 0, texture.Width, texture.Height);
            if (!ClearsColor(camera))
                CopyTargetContent(target, area, texture);
        }

        // Draw, and finish the image.
        RenderTexture? depth = isIndirect ? null : camera.TargetDepth;
        DrawTarget.Set(texture, depth, textureArea);
        if (Gpu.IsReady)
            DrawParts(camera, texture, depth, textureArea, strip);
        Behaviours.RunAfterScene();
        // A blurred image has no visible edges to smooth.
        if (isSmoothedAfterwards && (needsDepth || isTransparent) && !isBlurred)
            SmoothEdges(texture!, textureArea, isTransparent);
        // Hooks after rendering may draw over the finished image, so it must be in the target before they are called.
        if (isIndirect && !hasImageHooks)
            ApplyHooksAndCopyToTarget(hooks, texture!, target, area);
        CallHooks(hooks, HookKind.AfterRender, camera);
        if (hasImageHooks)
            ApplyHooksAndCopyToTarget(hooks, texture!, target, area, isReused: stripImage is not null);
    }

    /// <summary>
    /// Draws the shadow map, sets <see cref="CurrentBlock"/>, and fills the list with everything that must be drawn.
    /// </summary>
    /// <param name="stripImage">The image that is updated strip by strip; null to draw whole images.</param>
    /// <returns>The strip to draw now, in pixels of the image; null to draw the whole image.</returns>
    private static Rect? PrepareViewAndGetStrip(Camera camera, Shader? replacement, string tag, int width, int height, bool hasShadows,
        StripImage? stripImage)
    {
        Matrix4x4 view = camera.View, projection = camera.Projection;
        Light? sun = hasShadows ? ShadowMap.FindLight(camera) : null;
        var block = CameraBlock.Create(camera, view, projection, width, height, sun);
        ShadowMap.Prepare(camera, sun, ref block);
        CurrentBlock = block;

        // A blurred image can be updated in strips, one in each frame, which saves time. Draw only what is in this strip.
        Rect? strip = stripImage?.GetNextStrip(width, height, block.ViewProjection);
        Matrix4x4? stripProjection = strip is { } part ? StripImage.NarrowProjection(projection, part, width) : null;
        DrawList? list = Gpu.IsReady ? mList : null;
        MarkAndCollectVisible(camera, view, projection, list, replacement, tag, imageHeight: height, stripProjection);
        return strip;
    }

    /// <summary>True if the camera clears the old image, instead of drawing on top of it.</summary>
    private static bool ClearsColor(Camera camera) => camera.Clear is ClearMode.Sky or ClearMode.Color;

    /// <summary>Smooths the edges of an image. Does nothing if the camera covers only a part of it.</summary>
    private static void SmoothEdges(RenderTexture image, Rect area, bool isTransparent)
    {
        // Only whole images can be smoothed.
        if (area.Size != new Vector2(image.Width, image.Height))
            return;
        if (!isTransparent)
        {
            EdgeSmoother.Smooth(image.GpuTarget);
            return;
        }
        // If the background is transparent, use a material that also smooths the outlines of objects. It reads a copy.
        RenderTexture copy = RenderTexture.GetTemporary(image.Width, image.Height);
        copy.GpuTarget.CopyFrom(image.GpuTarget, x: 0, y: 0);
        Graphics.Blit(copy, image, Graphics.OutlineSmoothing);
        RenderTexture.ReturnTemporary(copy);
    }

    /// <summary>
    /// Copies an image that was drawn into a separate texture to the camera's own target. All image hooks
    /// (<see cref="Behaviour.OnImage"/>) change the image on the way.
    /// </summary>
    /// <param name="isReused">
    /// True if the texture is used again in the next frame, so that it must not return to the pool.
    /// </param>
    private static void ApplyHooksAndCopyToTarget(
        List<Behaviour> hooks, RenderTexture image, RenderTexture? target, Rect area, bool isReused = false)
    {
        // A hook that draws into the camera's target must only cover the camera's area there.
        (RenderTexture?, Rect)? previousArea = DrawTarget.SetDefaultArea((target, area));
        try
        {
            // The last hook draws into the target. Without hooks, the image is copied there.
            ApplyImageHooks(hooks, image, target, isReused);
        }
        finally
        {
            DrawTarget.SetDefaultArea(previousArea);
        }
    }

    /// <summary>Clears the area that the camera covers, and draws the list of parts into it.</summary>
    /// <param name="depth">The texture whose depth buffer is used; null for the drawn texture's own.</param>
    /// <param name="strip">The only part of the area to draw; null to draw the whole area.</param>
    private static void DrawParts(Camera camera, RenderTexture? texture, RenderTexture? depth, Rect area, Rect? strip)
    {
        (int width, int height) = texture is null ? (Screen.Width, Screen.Height) : (texture.Width, texture.Height);
        bool coversTexture = area.Size == new Vector2(width, height);
        Rect? clearedArea = coversTexture ? null : area;
        if (camera.Clear != ClearMode.Nothing)
            DrawTarget.Clear(depth: true, ClearsColor(camera), camera.Background, strip ?? clearedArea);

        SetCameraBlock(CurrentBlock);
        mList.Upload();
        mList.SetScissor(strip);
        mList.Draw(toQueue: SortKey.FIRST_TRANSPARENT_QUEUE);
        if (camera.DepthTexture && texture is not null && texture.DepthBits > 0)
        {
            mDepthTexture.CopyFrom(depth ?? texture);
            Graphics.Globals.Set(mDepthTextureId, mDepthTexture);
            // Continue to draw into the same target.
            DrawTarget.Set(texture, depth, area);
        }
        mList.Draw(fromQueue: SortKey.FIRST_TRANSPARENT_QUEUE);
        Gpu.SetScissor(null);
    }

    /// <summary>
    /// Passes the image from one image hook to the next. The last hook draws into the camera's own target.
    /// </summary>
    private static void ApplyImageHooks(List<Behaviour> hooks, RenderTexture image, RenderTexture? target, bool isReused)
    {
        int hook = FindNextHook(hooks, HookKind.Image, from: 0);
        if (hook < 0)
        {
            Graphics.Blit(image, target);
            if (!isReused)
                RenderTexture.ReturnTemporary(image);
        }
        while (hook >= 0)
        {
            int next = FindNextHook(hooks, HookKind.Image, hook + 1);
            RenderTexture? destination = next < 0 ? target : RenderTexture.GetTemporary(image.Width, image.Height);
            try
            {
                hooks[hook].OnImage(image, destination);
            }
            catch (Exception e)
            {
                Log.Exception(e);
                // Show the image without this effect.
                Graphics.Blit(image, destination);
            }
            if (!isReused)
                RenderTexture.ReturnTemporary(image);
            // Only the first image can be reused. The images between hooks are always temporary.
            isReused = false;
            if (next >= 0)
                image = destination!;
            hook = next;
        }
    }

    /// <summary>Copies the target's current content, because a camera that doesn't clear draws on top of it.</summary>
    private static void CopyTargetContent(RenderTexture? target, Rect area, RenderTexture texture)
    {
        if (!Gpu.IsReady)
            return;
        RenderTexture copy = RenderTexture.GetTemporary((int)area.Width, (int)area.Height);
        copy.GpuTarget.CopyFrom(target?.GpuTarget, (int)area.X, (int)area.Y);
        Graphics.Blit(copy, texture);
        RenderTexture.ReturnTemporary(copy);
    }

    /// <summary>
    /// Sorts cameras by their depth. Cameras with the same depth keep their order, which List.Sort doesn't guarantee.
    /// </summary>
    private static void SortByDepth(List<Camera> cameras)
    {
        for (int i = 1; i < cameras.Count; i++)
            for (int j = i; j > 0 && cameras[j - 1].Depth > cameras[j].Depth; j--)
                (cameras[j - 1], cameras[j]) = (cameras[j], cameras[j - 1]);
    }

    private static void CallHooks(List<Behaviour> hooks, HookKind kind, Camera camera)
    {
        int i = FindNextHook(hooks, kind, from: 0);
        while (i >= 0)
        {
            try
            {
                if (kind == HookKind.BeforeRender)
                    hooks[i].OnBeforeRender(camera);
                else
                    hooks[i].OnAfterRender(camera);
            }
            catch (Exception e)
            {
                Log.Exception(e);
            }
            i = FindNextHook(hooks, kind, i + 1);
        }
    }

    /// <summary>Returns the index of the next enabled behaviour with a hook of this kind; -1 if there is none.</summary>
    private static int FindNextHook(List<Behaviour> hooks, HookKind kind, int from)
    {
        for (int i = from; i < hooks.Count; i++)
            if ((hooks[i].OverriddenHooks & kind) != 0 && hooks[i].IsActiveAndEnabled)
                return i;
        return -1;
    }
}
