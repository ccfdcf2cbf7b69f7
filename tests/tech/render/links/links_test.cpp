/*
 * Exercises the tree of matrix links: each link knows its parent, its first child and its siblings
 * on both sides. The tests change the tree or the local matrices and then look at the lists or the
 * world matrices. A world matrix follows its local one only when VQ_MTXLINK_updateHierarchy runs
 * over the tree. The links are plain members here, so detaching them frees nothing.
 */
#include "render/links/links.h"

#include "tests/support/platform_test.h"

/// A parent with three children, attached in the order of their numbers; the second has a child of its own.
class LinksTest : public PlatformTest
{
protected:
    LinksTest()
    {
        // Links have to be initialised before they are attached, because VQ_MTXLINK_setParent
        // looks at the parent a link already has.
        for (VQ_MTXLINK* link : {&m_root, &m_first, &m_second, &m_third, &m_grandchild})
            VQ_MTXLINK_init(link);
        for (VQ_MTXLINK* child : {&m_first, &m_second, &m_third})
            VQ_MTXLINK_setParent(child, &m_root);
        VQ_MTXLINK_setParent(&m_grandchild, &m_second);
    }

    using Links = std::vector<const VQ_MTXLINK*>;
    // Collects the children from the head of the list and checks on the way that each one points
    // back to its parent and its predecessor. Every use is thus also a check of the links
    // backwards.
    static Links childrenOf(const VQ_MTXLINK& parent)
    {
        Links children;
        const VQ_MTXLINK* previous = nullptr;
        for (const VQ_MTXLINK* child = parent.children; child; child = child->nextSibling) {
            EXPECT_EQ(child->parent, &parent);
            EXPECT_EQ(child->prevSibling, previous);
            previous = child;
            children.push_back(child);
        }
        return children;
    }

    VQ_MTXLINK m_root, m_first, m_second, m_third, m_grandchild;
};

TEST_F(LinksTest, MovesWholeBranches)
{
    // A new child goes to the head of the list, so the order is the reverse of the attaching.
    EXPECT_EQ(childrenOf(m_root), (Links{&m_third, &m_second, &m_first}));
    VQ_MTXLINK_setParent(&m_second, &m_root);
    EXPECT_EQ(childrenOf(m_root), (Links{&m_third, &m_second, &m_first})) << "the parent it already has";

    VQ_MTXLINK_setParent(&m_second, &m_third);
    EXPECT_EQ(childrenOf(m_root), (Links{&m_third, &m_first}));
    EXPECT_EQ(childrenOf(m_third), Links{&m_second});
    EXPECT_EQ(childrenOf(m_second), Links{&m_grandchild});

    VQ_MTXLINK_setParent(&m_third, nullptr);
    // Relinking also takes the link out of its old parent's list, which leaves the root empty.
    VQ_MTXLINK_relink(&m_first, &m_grandchild);
    EXPECT_EQ(childrenOf(m_root), Links{});
    EXPECT_EQ(childrenOf(m_grandchild), Links{&m_first});
}

TEST_F(LinksTest, PlacesChildrenRelativeToTheirParents)
{
    // The quarter turn lays the children's x axis along y. The offsets 1 and 2 therefore add up to
    // y = 3, beside the root's own x = 10.
    MTX_fromEuler(&m_root.local, 0, 0, MATH_PI / 2);
    m_root.local.m[3][0] = 10;
    MTX_translation(&m_second.local, 1, 0, 0);
    MTX_translation(&m_grandchild.local, 2, 0, 0);
    VQ_MTXLINK_updateHierarchy(&m_root);

    // A reference, so it shows the result of the later update as well.
    const float(&position)[4] = m_grandchild.world.m[3];
    EXPECT_NEAR(position[0], 10, 1e-5f);
    EXPECT_NEAR(position[1], 3, 1e-5f);

    // Updating from the middle of a tree is reported but still done, with the world matrix the
    // parent has: its y of 1 stays and the new z of 5 is added.
    expectAssert("mtxLink->parent == NULL");
    MTX_translation(&m_grandchild.local, 0, 0, 5);
    VQ_MTXLINK_updateHierarchy(&m_grandchild);
    EXPECT_NEAR(position[1], 1, 1e-5f);
    EXPECT_NEAR(position[2], 5, 1e-5f);
}

TEST_F(LinksTest, LeavesTheHierarchyBeforeItsOwnerFreesIt)
{
    expectAssert("Can't unlink head of non-empty hierarchy");
    VQ_MTXLINK_unlink(&m_root);
    // The assert does not stop the unlinking: the link leaves its parent and keeps its own child.
    expectAssert("Can't unlink from hierarchy");
    VQ_MTXLINK_unlink(&m_second);
    EXPECT_EQ(childrenOf(m_root), (Links{&m_third, &m_first}));
    EXPECT_EQ(childrenOf(m_second), Links{&m_grandchild});

    VQ_MTXLINK_setParent(&m_second, &m_root);
    MTX_translation(&m_second.local, 7, 0, 0);
    VQ_MTXLINK_updateHierarchy(&m_root);
    // The cleanup cuts the link off from its children as well as from its parent. The grandchild
    // becomes a root, and its update would put it at 0 if its local matrix had not taken over the
    // place at x = 7.
    VQ_MTXLINK_cleanup(&m_second);
    VQ_MTXLINK_updateHierarchy(&m_grandchild);
    EXPECT_NEAR(m_grandchild.world.m[3][0], 7, 1e-5f) << "it stays in its place";
    VQ_MTXLINK_cleanup(&m_root);
    for (const VQ_MTXLINK* link : {&m_root, &m_first, &m_second, &m_third, &m_grandchild})
        EXPECT_TRUE(!link->parent && !link->children && !link->prevSibling && !link->nextSibling);
}
