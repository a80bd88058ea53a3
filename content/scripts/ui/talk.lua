-- Somebody speaks with the hero: a strip of parchment below, his name in gold, and two answers at most.
local beings = require("beings")
local camera = require("play.camera")
local routines = require("routines")
local texts = require("texts")
local window = require("window")

local Talk = window.kind("UI/Windows/talk.prefab")

-- Who is farther away than this, in metres, has ended the talk.
local APART = 4

-- What people say, by their model: a text, and answers with what follows from them.
local LINES = {
    [41] = { text = "odoGreets", answers = { { text = "odoAsk", next = { text = "odoTells", answers = { { text = "odoBye" } } } }, { text = "odoBye" } } },
}

function Talk:opened(being)
    camera.meet(being)
    self:write("panel/name", being.name)
    for number = 1, 2 do self:click(("panel/answers/%d"):format(number), function() self:answer(number) end) end
    self:say(LINES[being.model])
    self:run(function()
        while beings.hero() and beings.distance(beings.hero(), being) < APART do routines.wait() end
        self:close()
    end)
end

function Talk:say(line)
    self.line = line
    self:write("panel/text", texts[line.text])
    for number = 1, 2 do
        local answer, part = line.answers[number], ("panel/answers/%d"):format(number)
        self:show(part, answer ~= nil)
        if answer then self:write(part .. "/label", texts[answer.text]) end
    end
end

function Talk:answer(number)
    local answer = self.line.answers[number]
    if answer and answer.next then self:say(answer.next) else self:close() end
end

-- The first answer.
function Talk:enter() self:answer(1) end

function Talk:close()
    camera.meet(nil)
    window.close(self)
end

Talk.escape = Talk.close

return Talk
