import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useNavigate } from 'react-router'
import { IconButton } from '../../parts/IconButton'
import { useCanStepInHistory } from '../../window/history/navigation'

export function HistoryButtons() {
  const navigate = useNavigate()
  return (
    <>
      <IconButton
        label="Go back"
        icon={<ChevronLeft />}
        disabled={!useCanStepInHistory(-1)}
        onClick={() => void navigate(-1)}
      />
      <IconButton
        label="Go forward"
        icon={<ChevronRight />}
        disabled={!useCanStepInHistory(1)}
        onClick={() => void navigate(1)}
      />
    </>
  )
}
