import { useEffect } from 'react'
import { useStoreState } from '../window/store/appStore'

/** Lets every screen style itself by the way the user's TVs hang. */
export function OrientationBodyClass() {
  const orientation = useStoreState((state) => state.orientationMode.value)
  useEffect(() => {
    const { classList } = document.body
    classList.remove('orientation-landscape', 'orientation-portrait')
    classList.add(`orientation-${orientation}`)
  }, [orientation])
  return null
}
