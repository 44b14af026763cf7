/*
 * Checks a list whose nodes sit inside its elements: inserting a node takes it out of the list
 * that held it, and a destroyed element unlinks itself.
 */
#include "base/containers/List.h"

#include <gtest/gtest.h>

#include <string>

namespace vexil {
namespace {

struct Letter {
    char value;
    ListNode<Letter> node{this};
};

std::string Spell(const List<Letter>& list) {
    std::string word;
    for (const Letter& letter : list) word += letter.value;
    return word;
}

TEST(List, ANodeIsInAtMostOneListAndLeavesWhenItDies) {
    Letter a{'a'}, b{'b'}, c{'c'};
    List<Letter> first, second;
    for (Letter* letter : {&a, &b, &c}) first.push_back(letter->node);

    second.push_back(b.node);
    first.push_front(c.node);
    first.push_front(c.node);
    EXPECT_EQ(Spell(first), "ca");

    // After the swap first holds b and second holds ca, so adding d and then second gives bdca.
    first.swap(second);
    {
        Letter d{'d'};
        first.push_back(d.node);
        first.append(second);
        EXPECT_EQ(Spell(first), "bdca");
        EXPECT_TRUE(second.empty());
    }
    EXPECT_EQ(Spell(first), "bca");

    first.clear();
    EXPECT_FALSE(a.node.IsInList());
}

}  // namespace
}  // namespace vexil
