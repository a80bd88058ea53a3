-- Asks the player something, and calls "confirmed" or "refused". Without further words it offers "OK" and "Cancel":
--
--     Question:open(texts.quit, { yes = texts.quitYes, confirmed = Engine.App.Quit })
local window = require("window")

local Question = window.kind("UI/Windows/question.prefab")

function Question:opened(text, answers)
    self.answers = answers
    self:write("panel/text", text)
    for _, answer in ipairs({ "yes", "no" }) do
        if answers[answer] then self:write(("panel/buttons/%s/label"):format(answer), answers[answer]) end
    end
    self:click("panel/buttons/yes", self.enter)
    self:click("panel/buttons/no", self.escape)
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
