namespace Engine;

internal enum InputEventKind { Mouse, Button, Wheel, Key, Text, Finger, Focus }

/// <summary>A change of an input device. <see cref="Code"/> is the number of the button, key or finger.</summary>
internal readonly record struct InputEvent(
    InputEventKind Kind, int Code = 0, bool Down = false, Vector2 Value = default, string Text = "",
    TouchPhase Phase = default);
