-- The news that the central server tells before the login.
local texts = require("texts")
local window = require("window")

local Notice = window.kind("UI/Windows/notice.prefab")

function Notice:opened(notice)
    self:write("panel/title", texts.choose(notice.title))
    self:write("panel/text/view/words/text", texts.choose(notice.text))
    self:click("panel/close", self.close)
end

Notice.enter = Notice.close
Notice.escape = Notice.close

return Notice
