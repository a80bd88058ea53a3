-- A window that asks the player something. It has two buttons, and calls "confirmed" or "refused". Both functions and the texts of the
-- buttons are optional. The default texts are "OK" and "Cancel".
--
--     Question:open(texts.quit, { yes = texts.quitYes, confirmed = Engine.App.Quit })
local window = require("window")

local Question = window.kind("UI/Windows/question.prefab")

function Question:onOpened(text, answers)
    self.answers = answers
    self:setText("panel/text", text)
    for _, button in ipairs({ "yes", "no" }) do
        local label = answers[button]
        if label then self:setText(("panel/buttons/%s/label"):format(button), label) end
    end
    self:onClick("panel/buttons/yes", self.enter)
    self:onClick("panel/buttons/no", self.escape)
end

function Question:enter()
    self:close()
    if self.answers.confirmed then self.answers.confirmed() end
end

function Question:escape()
    self:close()
    if self.answers.refused then self.answers.refused() end
end

return Question
