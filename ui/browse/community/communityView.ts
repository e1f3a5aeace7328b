export type CommunityTab = 'trending' | 'staff'

export interface CommunityView {
  tab: CommunityTab
  /** What stands in the search field. */
  text: string
  /** What is searched for: the text, once nobody types any more. */
  term: string
}

export const firstView: CommunityView = { tab: 'trending', text: '', term: '' }

export const emptyTexts: Record<CommunityTab, string> = {
  trending: 'Nothing trending yet.',
  staff: 'No staff picks yet.',
}
