import { useNavigationType } from 'react-router'

/**
 * Whether the user has chosen the current screen, for example in the sidebar. False after "Go back" and "Go forward",
 * and for the screen with which the window opens.
 */
export const useIsNewNavigation = (): boolean => useNavigationType() !== 'POP'
