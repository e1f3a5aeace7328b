import { useEffect } from 'react'
import { useStoreState } from '../appStore'

/** Sets a class on the body, so that styles can depend on the user's preferred orientation. */
export function OrientationBodyClass() {
  const orientation = useStoreState((state) => state.orientationMode.value)
  useEffect(() => {
    const { classList } = document.body
    classList.remove('orientation-landscape', 'orientation-portrait')
    classList.add(`orientation-${orientation}`)
  }, [orientation])
  return null
}
