namespace Engine;

/// <summary>Lets cameras look at the scene and draw it, with the hooks of their objects around that.</summary>
internal static class CameraRenderer
{
    private static readonly List<Camera> mCameras = [];
    private static readonly Stack<List<Behaviour>> mHookLists = new();
    private static readonly DrawList mList = new();
    private static readonly DepthTexture mDepth = new();
    private static readonly int mDepthName = PropertyIds.Of("_CameraDepthTexture");
    private static UniformBuffer? mBlock;
    private static CameraBlock mInUse;

    /// <summary>The camera that draws now, and its view.</summary>
    public static Camera? Current { get; private set; }
    public static CameraBlock CurrentBlock { get; private set; }

    /// <summary>What the view in use asks of shaders; see <see cref="Engine.Features"/>.</summary>
    public static uint Features { get; private set; }

    /// <summary>Every enabled camera in the order of depth.</summary>
    public static void DrawAll()
    {
        Gpu.BeginFrame();
        RenderTexture.TrimPool();
        Renderers.BeginFrame();

        mCameras.Clear();
        Camera.FindEnabled(mCameras);
        SortByDepth(mCameras);
        // A window that has grown holds any depth, which what lies on the screen would be hidden by.
        DrawTarget.Set(null);
        DrawTarget.Clear(true, mCameras.Count == 0, Color.Black);
        foreach (Camera camera in mCameras)
            if (camera.IsActiveAndEnabled)
                Draw(camera);
        DrawTarget.Set(null);
    }

    /// <summary>
    /// Whether cameras leave the same picture as long as the look stays the same: they have nothing in view, and no hooks.
    /// </summary>
    public static bool IsStill(ref HashCode look)
    {
        const HookKind HOOKS = HookKind.BeforeRender | HookKind.AfterRender | HookKind.Image;

        mCameras.Clear();
        Camera.FindEnabled(mCameras);
        foreach (Camera camera in mCameras)
        {
            if (camera.Clear == ClearMode.Sky || Renderers.AreSeenBy(camera))
                return false;
            foreach (Component part in camera.SceneObject.Components)
                if (part is Behaviour { IsActiveAndEnabled: true } behaviour && (behaviour.Hooks & HOOKS) != 0)
                    return false;
            look.Add(camera.InstanceId);
            look.Add(camera.Depth);
            look.Add((int)camera.Clear);
            look.Add(camera.Background);
            look.Add(camera.PixelArea);
            look.Add(camera.Target is { } target ? target.InstanceId : 0);
        }
        return true;
    }

    /// <param name="replacement">Takes the place of every shader whose tag has the same value.</param>
    public static void Draw(Camera camera, Shader? replacement = null, string tag = "")
    {
        (Camera? outer, CameraBlock outerBlock) = (Current, CurrentBlock);
        List<Behaviour> hooks = mHookLists.TryPop(out List<Behaviour>? free) ? free : [];
        camera.SceneObject.GetComponents(hooks);
        try
        {
            Current = camera;
            Call(hooks, HookKind.BeforeRender, camera);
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
            (Current, CurrentBlock) = (outer, outerBlock);
        }
    }

    /// <summary>Some drivers make a shader ready only when something is drawn with it, which takes longer than a frame.</summary>
    public static void Rehearse(Camera camera)
    {
        if (!Gpu.IsReady)
            return;
        // Of one kind with that of a whole picture.
        RenderTexture canvas = RenderTexture.GetTemporary(camera.PixelWidth, camera.PixelHeight, 24, highRange: false, isSmooth: true);
        Light? sun = ShadowMap.FindLight(camera);
        var block = CameraBlock.Of(camera, camera.View, camera.Projection, canvas.Width, canvas.Height, sun);
        ShadowMap.Prepare(camera, sun, ref block);
        mList.Begin(default, Vector3.UnitZ, orthographic: true);
        Renderers.Look(camera, frustum: null, mList);
        mList.Sort();
        DrawTarget.Set(canvas);
        Use(block);
        mList.Upload();
        mList.Rehearse();
        RenderTexture.ReturnTemporary(canvas);
    }

    /// <summary>Tells shaders where the camera stands, what lights there are, and so on.</summary>
    public static void Use(in CameraBlock block)
    {
        if (mBlock is null or { IsLost: true })
            mBlock = new UniformBuffer();
        mBlock.Write(block);
        mInUse = block;
        Features = Engine.Features.Of(block);
    }

    /// <summary>The far lights that shine on a layer, in the view in use.</summary>
    public static Suns SunsOn(int layer) => mInUse.SunsOn(layer);

    /// <summary>Finds what the camera sees; with a list, also what is to be drawn, in its order.</summary>
    /// <param name="lines">How many pixels the picture is high, which says how fine bodies have to be; 0 for all they have.</param>
    /// <param name="part">A projection that shows only what is to be drawn; null for all that the camera sees.</param>
    public static void Look(Camera camera, in Matrix4x4 view, in Matrix4x4 projection, DrawList? list,
        Shader? replacement = null, string tag = "", int lines = 0, in Matrix4x4? part = null)
    {
        Matrix4x4.Invert(view, out Matrix4x4 toWorld);
        var forward = new Vector3(-toWorld.M31, -toWorld.M32, -toWorld.M33);
        var seen = new Frustum(view * projection);
        Frustum? drawn = part is { } narrow ? new Frustum(view * narrow) : null;
        list?.Begin(toWorld.Translation, forward, orthographic: projection.M34 == 0, replacement, tag, drawn ?? seen,
            pixels: projection.M22 * lines / 2);
        Renderers.Look(camera, seen, list, drawn);
        if (camera.Clear == ClearMode.Sky)
            list?.Add(Graphics.Quad, 0, Graphics.SkyOrOwn, Matrix4x4.Identity);
        list?.Sort();
    }

    private static void DrawScene(Camera camera, List<Behaviour> hooks, Shader? replacement, string tag)
    {
        // A hook before this may have changed the target or the view.
        RenderTexture? target = camera.Target;
        Rect area = camera.PixelArea;
        bool isChanged = Next(hooks, HookKind.Image, 0) >= 0;
        bool isSmoothed = camera.Clear <= ClearMode.Color && Graphics.Samples > 1 && target is null or { IsSmooth: true };
        bool isWhole = target != null && area.Size == new Vector2(target.Width, target.Height);
        // Several samples would mix the colours at an outline with those of nothing.
        bool isShape = isWhole && camera is { Clear: ClearMode.Color, Background.A: 0 };
        // Beside a part lies what another camera has drawn.
        if (isWhole && camera.Clear <= ClearMode.Color)
            target!.TakeSamples(!isShape);
        bool isSmoothedLast = isSmoothed && (isShape || Graphics.SmoothsLast((int)area.Width, (int)area.Height));
        bool isBlurred = isChanged && camera.Coarseness > 1;
        if (!isBlurred)
            StripPicture.Forget(camera);
        float fineness = isSmoothedLast && target is null
            ? Graphics.Fineness * Graphics.BearableFineness(area.Width, area.Height) : 1;
        if (isBlurred)
            fineness = Math.Min(fineness, 1f / camera.Coarseness);
        (int width, int height) = ((int)(area.Width * fineness), (int)(area.Height * fineness));
        Matrix4x4 view = camera.View, projection = camera.Projection;
        Light? sun = Gpu.IsReady && replacement is null && !isBlurred ? ShadowMap.FindLight(camera) : null;
        var block = CameraBlock.Of(camera, view, projection, width, height, sun);
        ShadowMap.Prepare(camera, sun, ref block);
        CurrentBlock = block;
        StripPicture? strips = isBlurred && Gpu.IsSoftware && camera.Clear <= ClearMode.Color ? StripPicture.For(camera) : null;
        Rect? strip = strips?.Advance(width, height, block.ViewProjection);
        Look(camera, view, projection, Gpu.IsReady ? mList : null, replacement, tag, height,
            strip is { } part ? StripPicture.Narrow(projection, part, width) : null);

        // The window itself has neither smooth edges nor a depth that shaders could read. One thing alone is a sheet
        // that shows a finished picture: it needs neither.
        bool needsDepth = camera.DepthTexture || mList.Count > 1;
        // What is blurred has no edges.
        isSmoothedLast &= (needsDepth || isShape) && !isBlurred;
        bool isDetour = isChanged || target is null && needsDepth && (camera.DepthTexture || isSmoothed);
        RenderTexture? canvas = target;
        Rect canvasArea = area;
        if (!isDetour)
        {
            CurrentBlock = CurrentBlock with { Screen = CameraBlock.ScreenOf((int)area.Width, (int)area.Height) };
        }
        else if (strips is not null)
        {
            (canvas, canvasArea) = (strips.Picture, new Rect(0, 0, width, height));
        }
        else
        {
            bool isSampled = needsDepth && fineness == 1 && !isShape;
            canvas = RenderTexture.GetTemporary(width, height, needsDepth ? 24 : 0, highRange: false, isSampled);
            canvasArea = new Rect(0, 0, canvas.Width, canvas.Height);
            if (camera.Clear > ClearMode.Color)
                CopyWhatIsThere(target, area, canvas);
        }
        DrawTarget.Set(canvas, isDetour ? null : camera.TargetDepth, canvasArea);
        if (Gpu.IsReady)
            DrawList(camera, canvas, canvasArea, strip);

        Behaviours.AfterScene();
        if (isSmoothedLast)
            Smooth(canvas!, canvasArea, isShape);
        // What comes next may draw over the finished picture, where that lies.
        if (isDetour && !isChanged)
            Finish(hooks, canvas!, target, area);
        Call(hooks, HookKind.AfterRender, camera);
        if (isChanged)
            Finish(hooks, canvas!, target, area, isKept: strips is not null);
    }

    /// <summary>Parts of a picture stay as they are.</summary>
    private static void Smooth(RenderTexture picture, Rect area, bool isShape)
    {
        if (area.Size != new Vector2(picture.Width, picture.Height))
            return;
        if (!isShape)
        {
            EdgeSmoother.Smooth(picture.Target);
            return;
        }
        RenderTexture copy = RenderTexture.GetTemporary(picture.Width, picture.Height);
        copy.Target.CopyFrom(picture.Target, 0, 0);
        Graphics.Blit(copy, picture, Graphics.ShapeSmoothing);
        RenderTexture.ReturnTemporary(copy);
    }

    /// <summary>Brings a picture that was drawn elsewhere to the camera's own target.</summary>
    /// <param name="isKept">It isn't a temporary one.</param>
    private static void Finish(
        List<Behaviour> hooks, RenderTexture picture, RenderTexture? target, Rect area, bool isKept = false)
    {
        (RenderTexture?, Rect)? outer = DrawTarget.Reserve((target, area));
        try
        {
            PassThroughHooks(hooks, picture, target, isKept);
        }
        finally
        {
            DrawTarget.Reserve(outer);
        }
    }

    /// <param name="strip">All the rest stays as it is; null for the whole area.</param>
    private static void DrawList(Camera camera, RenderTexture? canvas, Rect area, Rect? strip)
    {
        (int width, int height) = canvas is null ? (Screen.Width, Screen.Height) : (canvas.Width, canvas.Height);
        bool isPart = area.Size != new Vector2(width, height);
        if (camera.Clear != ClearMode.Nothing)
            DrawTarget.Clear(true, camera.Clear <= ClearMode.Color, camera.Background, strip ?? (isPart ? area : null));

        Use(CurrentBlock);
        mList.Upload();
        mList.LimitTo(strip);
        mList.Draw(0, SortKey.FIRST_TRANSPARENT);
        if (camera.DepthTexture && canvas is not null && canvas.DepthBits > 0)
        {
            mDepth.CopyFrom(canvas);
            Graphics.Globals.Set(mDepthName, mDepth);
            DrawTarget.Set(canvas, null, area);
        }
        mList.Draw(SortKey.FIRST_TRANSPARENT);
        Gpu.SetScissor(null);
    }

    /// <summary>The picture wanders from hook to hook; the last one draws into the camera's own target.</summary>
    private static void PassThroughHooks(List<Behaviour> hooks, RenderTexture picture, RenderTexture? target, bool isKept)
    {
        int hook = Next(hooks, HookKind.Image, 0);
        if (hook < 0)
        {
            Graphics.Blit(picture, target);
            if (!isKept)
                RenderTexture.ReturnTemporary(picture);
        }
        while (hook >= 0)
        {
            int next = Next(hooks, HookKind.Image, hook + 1);
            RenderTexture? destination = next < 0 ? target : RenderTexture.GetTemporary(picture.Width, picture.Height);
            try
            {
                hooks[hook].OnImage(picture, destination);
            }
            catch (Exception e)
            {
                Log.Exception(e);
                // Without the effect, rather than without a picture.
                Graphics.Blit(picture, destination);
            }
            if (!isKept)
                RenderTexture.ReturnTemporary(picture);
            isKept = false;
            if (next >= 0)
                picture = destination!;
            hook = next;
        }
    }

    /// <summary>A camera that doesn't clear draws on top of what earlier ones left.</summary>
    private static void CopyWhatIsThere(RenderTexture? target, Rect area, RenderTexture canvas)
    {
        if (!Gpu.IsReady)
            return;
        RenderTexture copy = RenderTexture.GetTemporary((int)area.Width, (int)area.Height);
        copy.Target.CopyFrom(target?.Target, (int)area.X, (int)area.Y);
        Graphics.Blit(copy, canvas);
        RenderTexture.ReturnTemporary(copy);
    }

    /// <summary>Those of one depth keep their order, which the list's own sorting doesn't promise.</summary>
    private static void SortByDepth(List<Camera> cameras)
    {
        for (int i = 1; i < cameras.Count; i++)
            for (int at = i; at > 0 && cameras[at - 1].Depth > cameras[at].Depth; at--)
                (cameras[at - 1], cameras[at]) = (cameras[at], cameras[at - 1]);
    }

    private static void Call(List<Behaviour> hooks, HookKind kind, Camera camera)
    {
        for (int i = Next(hooks, kind, 0); i >= 0; i = Next(hooks, kind, i + 1))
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
        }
    }

    /// <summary>The next behaviour from an index on that is on and has a hook; -1 when there is none.</summary>
    private static int Next(List<Behaviour> hooks, HookKind kind, int from)
    {
        for (int i = from; i < hooks.Count; i++)
            if ((hooks[i].Hooks & kind) != 0 && hooks[i].IsActiveAndEnabled)
                return i;
        return -1;
    }
}
