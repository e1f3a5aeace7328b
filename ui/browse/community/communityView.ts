export type CommunityTab = 'trending' | 'staff'

export interface CommunityView {
  tab: CommunityTab
  /** The text in the search field. */
  text: string
  /** The search term: the text, once the user has stopped typing. */
  term: string
}

export const initialView: CommunityView = { tab: 'trending', text: '', term: '' }

export const emptyListTitles: Record<CommunityTab, string> = {
  trending: 'Nothing trending yet.',
  staff: 'No staff picks yet.',
}
