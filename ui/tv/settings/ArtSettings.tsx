import { useNavigate, useParams } from 'react-router'
import { BackButton } from '../../parts/BackButton'
import { Screen } from '../../parts/Screen'
import { ArtSettingsPanel } from './ArtSettingsPanel'

/** The art settings of one TV as a screen of their own. */
export function ArtSettings() {
  const tvIp = useParams().tvIp ?? ''
  const navigate = useNavigate()
  return (
    <Screen
      narrow
      title="Art Settings"
      leading={<BackButton onClick={() => void navigate(`/tv/${encodeURIComponent(tvIp)}`)} />}
    >
      <ArtSettingsPanel tvIp={tvIp} />
    </Screen>
  )
}
