-- What has been said and found lately, the newest last. Text may hold links and small pictures:
--
--     messages.add(messages.by("Wren", "Race you to the gate!"))
--     messages.add(texts.picked:format(messages.picture("skybell"), "Skybell", 2))
local MOST, SECONDS = 6, 60

local messages = { all = {}, version = 0 }

local function change() messages.version = messages.version + 1 end

function messages.add(text)
    table.insert(messages.all, { text = text, at = Engine.Time.RealNow })
    if #messages.all > MOST then table.remove(messages.all, 1) end
    change()
end

-- Each frame: forgets what is old.
function messages.step()
    local oldest = messages.all[1]
    if oldest and Engine.Time.RealNow - oldest.at > SECONDS then
        table.remove(messages.all, 1)
        change()
    end
end

return messages
