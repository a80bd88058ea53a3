-- What has been said and found lately, the newest last. Text may hold small pictures:
--
--     messages.add(messages.picture("skybell") .. " Skybell")
local MOST, SECONDS = 6, 60

local messages = { all = {}, version = 0 }

local function change() messages.version = messages.version + 1 end

function messages.add(text)
    local last = messages.all[#messages.all]
    if last and last.text == text then table.remove(messages.all) end
    table.insert(messages.all, { text = text, at = Engine.Time.RealNow })
    if #messages.all > MOST then table.remove(messages.all, 1) end
    change()
end

-- For one of the small pictures in the skin's "icons".
function messages.picture(name) return ("<quad name=%s size=18 width=1 />"):format(name) end

-- Each frame: forgets what is old.
function messages.step()
    local oldest = messages.all[1]
    if oldest and Engine.Time.RealNow - oldest.at > SECONDS then
        table.remove(messages.all, 1)
        change()
    end
end

return messages
