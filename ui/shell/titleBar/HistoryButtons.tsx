import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useNavigate } from 'react-router'
import { IconButton } from '../../parts/IconButton'
import { useCanGoBackOrForward } from '../../window/navigation'

export function HistoryButtons() {
  const navigate = useNavigate()
  return (
    <>
      <IconButton
        label="Go back"
        icon={<ChevronLeft />}
        disabled={!useCanGoBackOrForward(-1)}
        onClick={() => void navigate(-1)}
      />
      <IconButton
        label="Go forward"
        icon={<ChevronRight />}
        disabled={!useCanGoBackOrForward(1)}
        onClick={() => void navigate(1)}
      />
    </>
  )
}
