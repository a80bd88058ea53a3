-- The window with the player's heroes. The player selects one and enters the game with it, or creates a new one.
local Create = require("ui.create")
local callings = require("callings")
local enterGame = require("ui.enterGame")
local heroes = require("heroes")
local outfits = require("outfits")
local session = require("session")
local stage = require("ui.stage")
local texts = require("texts")
local window = require("window")

local MAX_HEROES = 4
-- The row for a new hero looks like this when there is no room for another one.
local DISABLED_ALPHA = 0.45

local Roles = window.kind("UI/Windows/roles.prefab")
local roles = {}

-- The last row creates a new hero. This table stands for it in the list of heroes.
local NEW_HERO = {}

function Roles:onOpened(all)
    self.all, self.rows = all, table.move(all, 1, #all, 1, {})
    self.rows[#self.rows + 1] = NEW_HERO
    self.list = self:createList("panel/roles", function(row, hero) self:fillRow(row, hero) end, self.choose)
    self:select(heroes.findLastPlayed(all))
    stage.enableTurning(self, "turn")
    self:onClick("back", self.escape)
    self:onClick("panel/enter", self.enter)
    enterGame.showErrorsIn(self)
    if session.isTestCase() then self:enter() end
end

function Roles:isFull() return #self.all >= MAX_HEROES end

function Roles:fillRow(row, hero)
    local isNew = hero == NEW_HERO
    row.root.SceneObject:GetOrAdd(Engine.CanvasGroup).Alpha = isNew and self:isFull() and DISABLED_ALPHA or 1
    row:setSprite("", hero == self.selected and "row_chosen" or "row")
    row:setVisible("icon", isNew)
    row:setVisible("portrait", not isNew)
    if isNew then
        row:setText("name", texts.newRole)
        row:setText("about", self:isFull() and texts.noPlaces:format(MAX_HEROES) or texts.freePlaces:format(MAX_HEROES - #self.all))
    else
        local calling = callings[hero.prof].name
        row:setSprite("portrait", calling .. outfits.getPortraitSuffix(hero.worn), "portraits")
        row:setText("name", hero.name)
        row:setText("about", ("%s · %s"):format(texts[calling], texts.level:format(hero.level)))
    end
end

-- Called when the player clicks a row.
function Roles:choose(hero)
    if hero == NEW_HERO and self:isFull() then
        self:showProblem(texts.noPlaces:format(MAX_HEROES))
        return
    end
    self:select(hero)
    if hero == NEW_HERO then self:enter() end
end

function Roles:select(hero)
    self.selected = hero
    if hero ~= NEW_HERO then stage.show(hero.prof, hero.worn) end
    self:setText("panel/enter/label", hero == NEW_HERO and texts.newRole or texts.playOn)
    self:showProblem("")
    -- This also marks the selected row.
    self.list:set(self.rows)
end

function Roles:selectNext(direction)
    local nextHero = self.list:findNext(self.selected, direction)
    if nextHero ~= NEW_HERO or not self:isFull() then self:select(nextHero) end
end

function Roles:enter()
    if self.selected == NEW_HERO then
        self:close()
        Create:open(roles.open)
    else
        enterGame.start(self, self.selected.name, self.selected.prof)
    end
end

Roles.escape = session.returnToLogin

-- Opens the window. A player without a hero creates one first.
function roles.open()
    local all = heroes.getAll()
    if #all > 0 then Roles:open(all) else Create:open(session.returnToLogin) end
end

return roles
