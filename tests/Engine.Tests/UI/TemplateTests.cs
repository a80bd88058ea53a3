/*
 * Builds a window from a JSON template in a bundle, copies it, and holds both objects to the same
 * layout, values and inner references. Paths that begin with # connect a control to a child object
 * by its path from the window.
 */
using Engine.Tests.Assets;
using Xunit;

namespace Engine.Tests.UI;

public sealed class InterfaceTemplateTests : BundleTest
{
    [Fact]
    public void A_window_out_of_a_template_and_its_copies_are_whole()
    {
        Bundle bundle = OpenBundle("ui", ("window.prefab", """
            { "components": [ { "type": "RectTransform", "anchorMin": [0, 0], "anchorMax": [1, 1],
                                "offsetMin": [10, 10], "offsetMax": [-10, -20] },
                              { "type": "Image", "color": "1B2030D9", "kind": "Sliced" } ],
              "children": [
                { "name": "volume",
                  "components": [ { "type": "RectTransform", "sizeDelta": [200, 20] },
                                  { "type": "Slider", "max": 10, "value": 4, "fill": "#volume/fill" } ],
                  "children": [ { "name": "fill", "components": [ { "type": "Image" } ] } ] },
                { "name": "name",
                  "components": [ { "type": "Image" },
                                  { "type": "InputField", "textView": "#name/text", "value": "Linnea" } ],
                  "children": [ { "name": "text", "components": [ { "type": "Text", "fontSize": 24 } ] } ] } ] }
            """));
        var canvas = new SceneObject("Canvas", typeof(Canvas));
        Step();
        SceneObject window = ReadAsset<Template>(bundle, "window.prefab").Instantiate(canvas.Transform);
        // The copy is made before the window has gone through a frame.
        SceneObject copy = SceneObject.Copy(window, canvas.Transform);
        foreach (SceneObject one in (SceneObject[])[window, copy])
        {
            Step();
            // The offsets take 10 + 10 from a width of 1136 and 10 + 20 from a height of 640.
            Assert.Equal(new Vector2(1116, 610), ((RectTransform)one.Transform).Rect.Size);
            // The middle of the window: (10 + 1126) / 2 = 568 and (10 + 620) / 2 = 315.
            Assert.Equal(new Vector3(568, 315, 0), one.Transform.Position);
            var fill = (RectTransform)one.Transform.Find("volume/fill")!;
            // A copy whose slider still pointed to the first window's fill would fail here.
            Assert.Same(fill, one.Transform.Find("volume")!.GetComponent<Slider>()!.Fill);
            // The slider's value 4 of 10 becomes the fill's right anchor.
            Assert.Equal(0.4f, fill.AnchorMax.X);
            // The template gives this Text no value, so it must come from the input field.
            Assert.Equal("Linnea", one.Transform.Find("name/text")!.GetComponent<Text>()!.Value);
        }
    }
}
