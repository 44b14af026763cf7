#include "tests/engine/scene/SceneFixture.h"

// Stand-ins for the classes of other modules that the rules name.
namespace vexil::stand_ins {

class Rigidbody : public Component {
    VEXIL_CLASS(Rigidbody, Component)
};

// The abstract base handles two messages. A derived class gets both handlers unless it registers
// its own for the same message.
class AudioBehaviour : public Component {
    VEXIL_ABSTRACT_CLASS(AudioBehaviour, Component)

    static void InitializeClass() {
        RegisterMessageMethod<AudioBehaviour, &AudioBehaviour::Inherited>(messages::kOnLayersChanged);
        RegisterMessageMethod<AudioBehaviour, &AudioBehaviour::Inherited>(messages::kOnDidModifyMesh);
    }
    void Inherited() { Probe::Note("base"); }
};

class AudioListener : public AudioBehaviour {
    VEXIL_CLASS(AudioListener, AudioBehaviour)
};

class AudioSource : public AudioBehaviour {
    VEXIL_CLASS(AudioSource, AudioBehaviour)

    static void InitializeClass() {
        // Replaces the inherited handler for this message, while the one for kOnDidModifyMesh
        // stays in force.
        RegisterMessageMethod<AudioSource, &AudioSource::Own>(messages::kOnLayersChanged);
        // The message carries a float but the handler takes an integer, so this registration is
        // reported and the handler is not called.
        RegisterMessageMethod<AudioSource, &AudioSource::WrongParameter>(messages::kOnJointBreak);
    }
    void Own() { Probe::Note("own"); }
    void WrongParameter(int32_t) { Probe::Note("wrong"); }
};

class AudioEchoFilter : public Component {
    VEXIL_CLASS_WITH_ID(AudioEchoFilter, Component, ClassID{191}, false)
};

class ComponentRulesTest : public testing::Test {
protected:
    std::vector<std::string> ListComponents() const {
        std::vector<std::string> names;
        for (size_t i = 0; i < m_Box.GetComponentCount(); ++i)
            names.push_back(m_Box.GetComponentAtIndex(i)->GetClassName());
        return names;
    }

    // The engine comes before the box, because the classes must be registered and the engine
    // running when a game object is created.
    TestEngine m_Engine{UseClass<Probe, Rigidbody, AudioListener, AudioSource, AudioEchoFilter>};
    // No component is asked for, yet the box has a Transform from the start.
    GameObject& m_Box = CreateGameObjectWithComponents("Box", {});
};

TEST_F(ComponentRulesTest, TheTransformNeverLeavesAndNothingDoesWhileDestructionIsDisabled) {
    Rigidbody* body = AddComponent<Rigidbody>(m_Box);
    EXPECT_FALSE(DestroyObjectWithChecks(m_Box.FindComponent<Transform>()));

    SetDisableImmediateDestruction(true);
    EXPECT_FALSE(DestroyObjectWithChecks(body));
    // The ban has to be lifted before the same call on the same body can succeed.
    SetDisableImmediateDestruction(false);
    EXPECT_TRUE(DestroyObjectWithChecks(body));
    EXPECT_THAT(ListComponents(), ElementsAre("Transform"));
}

TEST_F(ComponentRulesTest, EachRefusalSaysWhy) {
    AddComponent<Rigidbody>(m_Box);
    // In order: a second component of a kind that may occur once, an abstract class, a class that
    // is no component, and a name that no class has.
    const std::pair<const char*, const char*> cases[] = {
        {"Rigidbody", "Can't add component 'Rigidbody' to Box because such a component is already added"},
        {"AudioBehaviour", "Cannot add component of type 'AudioBehaviour' because it is abstract"},
        {"TextAsset", "'TextAsset' is not derived from Component"},
        {"Teapot", "class 'Teapot' doesn't exist!"},
    };
    for (const auto& [name, reason] : cases) {
        std::string error;
        EXPECT_EQ(AddComponentByName(m_Box, name, &error), nullptr);
        EXPECT_THAT(error, testing::HasSubstr(reason));
    }

    // This way of adding has no error string, so the reason goes to the log. The filter needs a
    // listener or a source beside it, and the box has neither.
    EXPECT_EQ(AddComponent<AudioEchoFilter>(m_Box), nullptr);
    EXPECT_TRUE(m_Engine.log.Contains("of type 'AudioListener' or 'AudioSource' to the game object 'Box' first."));
    EXPECT_THAT(ListComponents(), ElementsAre("Transform", "Rigidbody"));
}

using MessageTest = ComponentRulesTest;

TEST_F(MessageTest, MessagesAreNumberedByNameAndTheFirstDefinitionHolds) {
    EXPECT_EQ(GetMessageHandler().GetMessageCount(), 39);
    EXPECT_EQ(messages::kForceRecreateCollider.messageID, 0);
    EXPECT_EQ(messages::kShiftLightmapIndex.messageID, 38);

    // The same name with an integer instead of a float parameter. It shares the number of the
    // first definition, which stays the one in the table.
    const MessageIdentifier rival("OnJointBreak", MessageOptionSendToScripts, MessageParameter::kInteger);
    EXPECT_EQ(NumberMessageIdentifiers(false).at(rival.messageID), &messages::kOnJointBreak);
    EXPECT_EQ(m_Engine.log.Count("conflicting definitions of the message: OnJointBreak"), 1);
}

TEST_F(MessageTest, OwnHandlersWinOverInheritedOnesAndScriptsGetOnlyTheirMessages) {
    AddComponent<AudioSource>(m_Box);
    Probe& script = *AddComponent<Probe>(m_Box);
    // Drops what the probe noted while it was being added, so that the journal below starts with
    // the first message.
    Probe::TakeJournal();

    m_Box.SendMessageToComponents(messages::kOnLayersChanged);
    m_Box.SendMessageToComponents(messages::kOnDidModifyMesh);
    m_Box.SendMessageToComponents(messages::kOnJointBreak, MessageData::Float(2));
    // The source answers the first two messages, which the script does not get. The third reaches
    // the script alone.
    EXPECT_THAT(Probe::TakeJournal(), ElementsAre("own", "base", "Box:OnJointBreak"));
    EXPECT_TRUE(m_Engine.log.Contains("OnJointBreak in the class with classID: 82 uses a parameter type"));

    EXPECT_FALSE(m_Box.WillHandleMessage(messages::kOnCollisionStay));
    // A script counts as a receiver of this message as soon as it has a function of that name.
    script.on["OnCollisionStay"] = [] {};
    EXPECT_TRUE(m_Box.WillHandleMessage(messages::kOnCollisionStay));
}

}  // namespace vexil::stand_ins
