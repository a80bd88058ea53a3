-- The news that the central server tells before the login.
local texts = require("texts")
local window = require("window")

local Notice = window.kind("UI/Windows/notice.prefab")

function Notice:opened(notice)
    self:write("panel/title", texts.choose(notice.title))
    local words = self:part("panel/text/view/words", Engine.Text)
    words.Value = texts.choose(notice.text)
    words.Rect.SizeDelta = Engine.Vector2(0, words.PreferredHeight)
    self:click("panel/close", self.close)
end

Notice.enter = Notice.close
Notice.escape = Notice.close

return Notice
