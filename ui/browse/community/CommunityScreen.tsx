import { useParams } from 'react-router'
import { useMainScrollReset } from '../../window/history/ScrollReset'
import { useStateKeptInHistory } from '../../window/history/useStateKeptInHistory'
import { CommunityCollection } from './CommunityCollection'
import { CommunityList } from './CommunityList'
import { initialView } from './communityView'

/** The published collections. The list keeps its tab and search while one of its collections is open. */
export function CommunityScreen() {
  const { collectionId } = useParams()
  const [view, setView] = useStateKeptInHistory('community view', () => initialView)
  useMainScrollReset(collectionId, view.tab, view.term)
  return collectionId ? (
    <CommunityCollection key={collectionId} id={collectionId} />
  ) : (
    <CommunityList view={view} onChange={(changes) => setView((before) => ({ ...before, ...changes }))} />
  )
}
