import { useLocation } from 'react-router'
import { unsplashMuseums } from './museums'
import { useGo } from '../../window/history/navigation'
import { useMainScrollReset } from '../../window/history/ScrollReset'
import { curatedIdOf, type CuratedCollection } from './curatedCollections'
import { filterPickableCollections } from '../../collections/pickableCollections'
import { useUserCollections } from '../../collections/useUserCollections'
import { CuratedCollectionScreen } from './CuratedCollectionScreen'
import { CuratedList } from './CuratedList'
import { MuseumScreen } from './MuseumScreen'
import { UserCollectionScreen } from '../../collections/screen/UserCollectionScreen'

/**
 * The navigation state of links to "/collections": the collection or museum to open. If it names none, the screen lists
 * all curated collections and museums.
 */
interface CollectionsPlace {
  selectedCollection?: CuratedCollection
  /** A museum's user name on Unsplash. */
  openMuseum?: string
  viewUserCollection?: string
}

/**
 * Shows the list of curated collections and museums, or the pictures of one curated collection, one museum or one of
 * the user's collections.
 */
export function CollectionsScreen() {
  const { key, state } = useLocation()
  const { selectedCollection, openMuseum, viewUserCollection } = (state ?? {}) as CollectionsPlace
  const { collections, isReady } = useUserCollections()
  const go = useGo()
  useMainScrollReset(key)

  const own = filterPickableCollections(collections).find(({ id }) => id === viewUserCollection)
  if (own) return <UserCollectionScreen key={own.id} collection={own} />
  if (viewUserCollection && !isReady) return null
  if (selectedCollection) {
    return <CuratedCollectionScreen key={curatedIdOf(selectedCollection)} collection={selectedCollection} />
  }
  const museum = unsplashMuseums.find(({ username }) => username === openMuseum)
  if (museum) return <MuseumScreen key={museum.username} museum={museum} />
  const open = (place: CollectionsPlace) => go('/collections', { state: place })
  return (
    <CuratedList
      openCollection={(collection) => open({ selectedCollection: collection })}
      openMuseum={(username) => open({ openMuseum: username })}
    />
  )
}
