import { useState } from 'react'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useLocation, useNavigate, useNavigationType } from 'react-router'
import { IconButton } from '../../parts/IconButton'
import { visit, type VisitedPlaces } from './visitedPlaces'

export function HistoryButtons() {
  const { key: place } = useLocation()
  const move = useNavigationType()
  const navigate = useNavigate()
  const [visited, setVisited] = useState<VisitedPlaces & { place: string }>({
    entries: [place],
    cursor: 0,
    place,
  })
  if (visited.place !== place) setVisited({ ...visit(visited, place, move), place })

  return (
    <>
      <IconButton
        label="Go back"
        icon={<ChevronLeft />}
        disabled={visited.cursor === 0}
        onClick={() => void navigate(-1)}
      />
      <IconButton
        label="Go forward"
        icon={<ChevronRight />}
        disabled={visited.cursor === visited.entries.length - 1}
        onClick={() => void navigate(1)}
      />
    </>
  )
}
