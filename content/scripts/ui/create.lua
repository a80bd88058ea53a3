-- The window in which the player creates a hero: a calling and a name.
local callings = require("callings")
local enterGame = require("ui.enterGame")
local events = require("events")
local heroes = require("heroes")
local server = require("server")
local session = require("session")
local stage = require("ui.stage")
local texts = require("texts")
local window = require("window")

local MAX_NAME_LENGTH = 14
-- The server's error code if another player has a hero with this name.
local NAME_TAKEN = 302
-- The name for test cases of the client.
local TEST_NAME = "Tester"

local Create = window.kind("UI/Windows/create.prefab")

-- "goBack" is called if the player doesn't want a new hero.
function Create:onOpened(goBack)
    self.goBack = goBack
    self.name = self:getPart("panel/name", Engine.InputField)
    self:listen(self.name.Changed, function() self:showProblem("") end)
    for _, calling in ipairs(callings) do
        self:listen(self:getToggle(calling).Changed, function(isOn)
            if isOn then self:chooseCalling(calling) end
        end)
    end
    self:getToggle(callings[1]).IsOn = true

    stage.enableTurning(self, "turn")
    self:onClick("back", self.escape)
    self:onClick("panel/create", self.enter)
    enterGame.showErrorsIn(self)
    self:onEvent(events.ENTER_REFUSED, function(code)
        if code == NAME_TAKEN then self:checkOwnHeroes() end
    end)
    self.name:Focus()
    if session.isTestCase() then self:createTestHero() end
end

function Create:getToggle(calling) return self:getPart("panel/" .. calling.name, Engine.Toggle) end

-- The hero is named after the account, because others may run the same test on this server.
function Create:createTestHero()
    local account = Kestrun.KxLuaHelper.GetConnectParam().user or ""
    self.name.Value = account == "" and TEST_NAME or account:sub(1, 1):upper() .. account:sub(2, MAX_NAME_LENGTH)
    self:enter()
end

-- Selects the next calling (1) or the previous one (-1). The first one follows the last.
function Create:selectNext(direction)
    for index, calling in ipairs(callings) do
        if calling == self.calling then
            local nextCalling = callings[(index - 1 + direction) % #callings + 1]
            self:getToggle(nextCalling).IsOn = true
            return
        end
    end
end

function Create:chooseCalling(calling)
    self.calling = calling
    self:setText("panel/story", texts[calling.story])
    stage.show(calling.prof)
end

-- Returns what is wrong with a name, or nil if it is valid. The server accepts words of letters and digits. Other characters are only
-- allowed between two letters, except for a full stop behind a word. All bytes of letters that aren't Latin are greater than 127.
local function findFault(name)
    if name == "" then return texts.nameMissing end
    if (utf8.len(name) or math.huge) > MAX_NAME_LENGTH then return texts.roleNameRule end
    local wrongCharacter = name:match("[^%w\128-\255 '.%-]")
    if wrongCharacter then return texts.nameSign:format(wrongCharacter) end
    -- Leave out the full stops behind words, which are allowed. The spaces around the name stand for its beginning and its end.
    local words = (" %s "):format(name:gsub("%. ", " "))
    -- All other marks need a letter or a digit on both sides. So none may follow a space or a mark, or be in front of one.
    local misplacedMark = words:match("[ '.%-](['.%-])") or words:match("(['.%-])[ '.%-]")
    return misplacedMark and texts.nameMark:format(misplacedMark)
end

function Create:enter()
    local withSingleSpaces = self.name.Value:gsub("%s+", " ")
    local name = withSingleSpaces:match("^ ?(.-) ?$")
    local fault = findFault(name)
    -- With the name of an existing hero, the client would enter the game with that one instead of creating another.
    if not fault and heroes.exists(name) then fault = texts.message(NAME_TAKEN) end
    if fault then
        self:showProblem(fault)
        self.name:Focus()
    else
        enterGame.start(self, name, self.calling.prof)
    end
end

-- Opens the list of heroes if the hero with this name belongs to the player. It may have been created in another window just now.
function Create:checkOwnHeroes()
    local connection = Kestrun.KxLuaHelper.GetConnectParam()
    server.request("getRoles", { serverId = math.tointeger(connection.serverId) }, function(reply)
        for _, hero in ipairs(reply.playerList or {}) do
            if self.object and hero.name == connection.rolename then
                session.returnToHeroes()
                return
            end
        end
    end)
end

function Create:escape()
    self:close()
    self.goBack()
end

return Create
