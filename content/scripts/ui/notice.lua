-- The window with the news that the central server offers before the login.
local texts = require("texts")
local window = require("window")

local Notice = window.kind("UI/Windows/notice.prefab")

function Notice:onOpened(notice)
    self:setText("panel/title", texts.choose(notice.title))
    self:setText("panel/text/view/words/text", texts.choose(notice.text))
    self:onClick("panel/close", self.close)
end

Notice.enter = Notice.close
Notice.escape = Notice.close

return Notice
