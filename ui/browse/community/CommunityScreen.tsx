import { useState } from 'react'
import { useParams } from 'react-router'
import { useMainScrollReset } from '../../window/useMainScrollReset'
import { CommunityCollection } from './CommunityCollection'
import { CommunityList } from './CommunityList'
import { firstView } from './communityView'

/** What others have published. Whoever comes back from a collection finds the list as it was. */
export function CommunityScreen() {
  const { collectionId } = useParams()
  const [view, setView] = useState(firstView)
  useMainScrollReset(collectionId, view.tab, view.term)
  return collectionId ? (
    <CommunityCollection key={collectionId} id={collectionId} />
  ) : (
    <CommunityList view={view} onChange={(changes) => setView((before) => ({ ...before, ...changes }))} />
  )
}
