import { useEffect, useState } from 'react'
import type { AssistantStatus } from '../../../shared/bridge/assistant'
import { AiAppIcon } from '../../assistant/AiAppIcon'
import { aiAppNameInList, type AiAppLabel } from '../../assistant/aiAppNames'
import { hostBridge } from '../../bridge'
import { Tag } from '../../parts/Tag'
import { useGo } from '../../window/history/navigation'
import { SidebarRow } from './SidebarRow'
import { SidebarSection } from './SidebarSection'

type Names = AssistantStatus['connections']

interface ConnectionsSectionProps {
  collapsed?: boolean
  onToggle?(): void
}

/** Shows which AI apps are connected. Shows nothing until the host has answered. */
export function ConnectionsSection({ collapsed = false, onToggle }: ConnectionsSectionProps) {
  const go = useGo()
  const [isEnabled, setEnabled] = useState<boolean | null>(null)
  const [connections, setConnections] = useState<Names>([])
  const [outdated, setOutdated] = useState<Names>([])

  useEffect(() => {
    let isCurrent = true
    hostBridge.assistant.getStatus().then(
      (status) => {
        if (!isCurrent) return
        setEnabled(status.enabled)
        setConnections(status.connections ?? [])
        setOutdated(status.outdatedConnections ?? [])
      },
      () => {},
    )
    const stop = hostBridge.assistant.onActivity((event) => {
      if (event.phase === 'status') setEnabled(event.enabled)
      if (event.phase !== 'connections') return
      setConnections(event.connections)
      setOutdated(event.outdated)
    })
    return () => {
      isCurrent = false
      stop()
    }
  }, [])

  if (isEnabled === null) return null
  const openSettings = () => go('/settings', { state: { section: 'ai-assistants' } })
  const labels = isEnabled ? [...new Set(connections.map(aiAppNameInList))].sort() : []
  const outdatedLabels = new Set<AiAppLabel>(outdated.map(aiAppNameInList))

  return (
    <SidebarSection label="Connections" isCollapsed={collapsed} onToggle={onToggle}>
      {labels.map((label) => {
        const isOutdated = outdatedLabels.has(label)
        return (
          <SidebarRow
            key={label}
            icon={<AiAppIcon app={label} />}
            name={label}
            hint={
              isOutdated
                ? `Update the ${label} extension in Settings to keep using Orvella`
                : `${label} is connected to Orvella`
            }
            marks={<Tag tone={isOutdated ? 'pending' : 'success'}>{isOutdated ? 'Update' : 'On'}</Tag>}
            onClick={openSettings}
          />
        )
      })}
      {isEnabled && labels.length === 0 && (
        <SidebarRow
          icon={<AiAppIcon app="AI Agent" />}
          name="AI Agents"
          hint="No AI agents are connected yet"
          marks={<Tag>On</Tag>}
          onClick={openSettings}
        />
      )}
      {!isEnabled && (
        <SidebarRow
          isPlaceholder
          icon={<AiAppIcon app="AI Agent" />}
          name="Turn on AI agents"
          onClick={openSettings}
        />
      )}
    </SidebarSection>
  )
}
