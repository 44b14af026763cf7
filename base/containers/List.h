#pragma once

#include <cstddef>

namespace vexil {

template <class T>
class List;

/// The links by which a T stands in one List. An object embeds one node for each list it can join.
template <class T>
class ListNode {
public:
    explicit ListNode(T* owner = nullptr) : m_Owner(owner) {}
    ~ListNode() { RemoveFromList(); }
    ListNode(const ListNode&) = delete;
    ListNode& operator=(const ListNode&) = delete;

    /// Null for a list's head, and for a node that only marks a place.
    T* GetOwner() const { return m_Owner; }
    bool IsInList() const { return m_Next != nullptr; }
    ListNode* GetNext() const { return m_Next; }

    void RemoveFromList() {
        if (!IsInList()) return;
        m_Previous->m_Next = m_Next;
        m_Next->m_Previous = m_Previous;
        m_Previous = m_Next = nullptr;
    }

    /// Links `node` in front of this one, taking it out of any list it was in.
    void InsertBefore(ListNode& node) {
        if (&node == this) return;
        node.RemoveFromList();
        node.m_Previous = m_Previous;
        node.m_Next = this;
        m_Previous->m_Next = &node;
        m_Previous = &node;
    }

private:
    friend class List<T>;

    ListNode* m_Previous = nullptr;
    ListNode* m_Next = nullptr;
    T* m_Owner;
};

/// An intrusive doubly linked list. It owns and allocates nothing; joining and leaving take constant time.
template <class T>
class List {
public:
    using Node = ListNode<T>;

    class Iterator {
    public:
        explicit Iterator(Node* node) : m_Node(node) {}
        T& operator*() const { return *m_Node->GetOwner(); }
        T* operator->() const { return m_Node->GetOwner(); }
        Iterator& operator++() {
            m_Node = m_Node->GetNext();
            return *this;
        }
        bool operator==(const Iterator&) const = default;
        Node& GetNode() const { return *m_Node; }

    private:
        Node* m_Node;
    };

    List() { ResetHead(); }
    ~List() { clear(); }

    Iterator begin() const { return Iterator(m_Head.m_Next); }
    Iterator end() const { return Iterator(const_cast<Node*>(&m_Head)); }
    bool empty() const { return m_Head.m_Next == &m_Head; }
    T& front() const { return *m_Head.m_Next->m_Owner; }
    T& back() const { return *m_Head.m_Previous->m_Owner; }

    /// Counts by walking.
    size_t size() const {
        size_t count = 0;
        for (Iterator i = begin(); i != end(); ++i) ++count;
        return count;
    }

    /// Both take `node` out of any list it was in.
    void push_back(Node& node) { m_Head.InsertBefore(node); }
    void push_front(Node& node) { m_Head.m_Next->InsertBefore(node); }

    void pop_front() { m_Head.m_Next->RemoveFromList(); }

    /// Moves all nodes of `other`, in order, to the end of this list.
    void append(List& other) {
        if (other.empty() || &other == this) return;
        Node* first = other.m_Head.m_Next;
        Node* last = other.m_Head.m_Previous;
        other.ResetHead();

        first->m_Previous = m_Head.m_Previous;
        m_Head.m_Previous->m_Next = first;
        last->m_Next = &m_Head;
        m_Head.m_Previous = last;
    }

    void clear() {
        while (!empty()) pop_front();
    }

    void swap(List& other) {
        List held;
        held.append(*this);
        append(other);
        other.append(held);
    }

private:
    void ResetHead() { m_Head.m_Previous = m_Head.m_Next = &m_Head; }

    Node m_Head;
};

}  // namespace vexil
