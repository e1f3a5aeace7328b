/*
 * Draws the sidebar's list of the user's collections and lets the user create one. The store
 * supplies the collections, which are filtered, sorted and passed to one memoized row each. The
 * plus button opens the form or leads to the sign-in, and saving the form closes it and moves the
 * focus to the new row. Each row links to the same path and carries its collection's id in the
 * location state.
 */
import { memo, useEffect, useMemo, useRef, useState, type CSSProperties, type Ref } from 'react'
import { Laptop, Plus, TriangleAlert } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Location } from 'react-router'
import { CollectionFormModal } from '../../collections/form/CollectionFormModal'
import { collectionNameColor, collectionBackground } from '../../collections/form/collectionLook'
import { defaultCollection } from '../../collections/records/libraryRecords'
import type { CollectionData } from '../../collections/store/saveCollection'
import { isMissingFromAccount, missingFromAccountLabel } from '../../collections/records/missingFromAccount'
import { canUseCollections, filterPickableCollections } from '../../collections/pickableCollections'
import { useLoadAgainRowProps } from '../../collections/useLoadAgainRowProps'
import { useUserCollections } from '../../collections/useUserCollections'
import type { UserCollection } from '../../collections/userCollection'
import { IconButton } from '../../parts/IconButton'
import { Spinner } from '../../parts/Spinner'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { useGo } from '../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { SidebarLink, SidebarRow } from './SidebarRow'
import { SidebarSection } from './SidebarSection'
import { useSectionCollapsed } from './useSectionCollapsed'
import styles from './Sidebar.module.css'

export function CollectionSection({ hasAiArt = false }: { hasAiArt?: boolean }) {
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  // Decides whether the button and the placeholder row open the form or the sign-in. `isSignedIn`
  // affects only the AI Art row.
  const mayCreate = useStoreState(canUseCollections)
  // These flags choose what follows the rows: a spinner while both are false, a row to load again
  // after a failure, and the invitation to create only when a completed load left nothing to list.
  // Collections that are already known stay listed in each case.
  const { collections, hasLoaded, hasFailed } = useUserCollections()
  const loadAgainRow = useLoadAgainRowProps()
  const saveCollection = useStoreActions((actions) => actions.userCollections.saveCollection)
  const go = useGo()
  const [isCollapsed, toggle] = useSectionCollapsed('collections')
  const [isCreating, setCreating] = useState(false)
  // The id of the collection last created here. It decides which row gets the ref, and its change
  // triggers the focus.
  const [createdId, setCreatedId] = useState<string | null>(null)
  const createdRow = useRef<HTMLButtonElement>(null)
  const listed = useMemo(() => sortByName(filterPickableCollections(collections)), [collections])

  // The list is sorted by name, so a new collection may be out of sight. The browser scrolls to the focused row.
  useEffect(() => createdRow.current?.focus(), [createdId])

  const openFormOrSignIn = () => (mayCreate ? setCreating(true) : go('/auth'))

  // Handles the error itself, so the promise given to the form fulfils even if saving fails. In
  // that case the form stays open and the user can try again.
  const createCollection = async (data: CollectionData) => {
    try {
      const { id } = await saveCollection(data)
      setCreating(false)
      // The effect above runs for a change of this id, not of the list. The new row must therefore
      // be rendered together with it, as a row that appears later gets no focus.
      setCreatedId(id)
      toast.success('Collection created')
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to create collection'))
    }
  }

  return (
    <SidebarSection
      label="My Collections"
      isCollapsed={isCollapsed}
      onToggle={toggle}
      action={
        <IconButton
          small
          label={mayCreate ? 'Create collection' : 'Sign in to create a collection'}
          icon={<Plus />}
          onClick={openFormOrSignIn}
        />
      }
    >
      {hasAiArt && isSignedIn && (
        <SidebarLink to="/ai-art" icon={<span className={styles.emoji}>✨</span>} name="AI Art" />
      )}
      {listed.map((collection) => (
        <CollectionRow
          key={collection.id}
          ref={collection.id === createdId ? createdRow : undefined}
          collection={collection}
        />
      ))}
      {hasFailed && <SidebarRow isPlaceholder {...loadAgainRow} />}
      {!hasLoaded && !hasFailed && (
        <div className={styles.loading}>
          <Spinner />
          Loading collections...
        </div>
      )}
      {hasLoaded && listed.length === 0 && (
        <SidebarRow
          isPlaceholder
          icon={<Plus />}
          name={mayCreate ? 'Create a collection' : 'Sign in to create a collection'}
          onClick={openFormOrSignIn}
        />
      )}
      <CollectionFormModal isOpen={isCreating} onSave={createCollection} onClose={() => setCreating(false)} />
    </SidebarSection>
  )
}

/**
 * Created once and reused for all comparisons. With base sensitivity, case and accents don't
 * count, so "sea" and "Séa" compare as equal.
 */
const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

/**
 * Puts system collections first, then sorts by name. For a system collection against another one,
 * the difference is 0 - 1 = -1, which settles the order; for two of the same kind it is 0, so the
 * names decide. The sort changes the given array in place, so callers must pass one that they may
 * reorder.
 */
const sortByName = (collections: UserCollection[]) =>
  collections.sort(
    (one, other) =>
      Number(other.isSystemCollection) - Number(one.isSystemCollection) || compare(one.name, other.name),
  )

interface CollectionRowProps {
  ref?: Ref<HTMLButtonElement>
  collection: UserCollection
}

/**
 * With `memo`, a render of the section skips the rows whose collection object and ref are
 * unchanged. An edited collection must therefore arrive as a new object, or its row keeps the old
 * name and color.
 */
const CollectionRow = memo(function CollectionRow({ ref, collection }: CollectionRowProps) {
  const { id, name, emoji, color, isLocalOnly } = collection
  // The path is the same for all collections, so the id in the location state has to tell which
  // row is current. An empty emoji or color falls back to the default, just like a missing one.
  return (
    <SidebarLink
      ref={ref}
      to="/collections"
      state={{ viewUserCollection: id }}
      isAt={({ pathname, state }: Location) =>
        pathname === '/collections' && state?.viewUserCollection === id
      }
      icon={<span className={styles.emoji}>{emoji || '📁'}</span>}
      name={name}
      className={styles.collection}
      style={
        {
          '--collection-tint': collectionBackground(color || defaultCollection.color),
          '--collection-name': collectionNameColor(color || defaultCollection.color),
        } as CSSProperties
      }
      marks={
        <>
          {isLocalOnly && (
            <Laptop
              role="img"
              aria-label="Local collection"
              className={styles.mark}
              {...tooltipAttributes('Desktop-only local collection')}
            />
          )}
          {isMissingFromAccount(collection) && (
            <TriangleAlert
              role="img"
              aria-label={missingFromAccountLabel(collection)}
              className={styles.mark}
              {...tooltipAttributes(missingFromAccountLabel(collection))}
            />
          )}
        </>
      }
    />
  )
})
