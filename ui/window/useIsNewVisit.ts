import { useNavigationType } from 'react-router'

/**
 * Whether the user has chosen the current screen, for example in the sidebar. False if the window has opened with it, and
 * after "Go back".
 */
export const useIsNewVisit = (): boolean => useNavigationType() !== 'POP'
