import { useEffect, useRef, useState } from 'react'
import { Braces } from 'lucide-react'
import toast from 'react-hot-toast'
import { useLocation } from 'react-router'
import type { AssistantStatus, ClaudeDesktopState } from '../../shared/bridge/assistant'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { Card } from '../parts/Card'
import { Row } from '../parts/Row'
import { Switch } from '../parts/Switch'
import { Tag } from '../parts/Tag'
import { tooltipAttributes } from '../parts/TooltipLayer'
import { formatActivityTime, toolActivityPhrase } from './activityTexts'
import { AiAppIcon } from './AiAppIcon'
import { aiAppNameAtSentenceStart } from './aiAppNames'
import { copySetupText } from './copySetupText'
import { claudeCodeCommand, cursorInstallLink, setupJson, vsCodeInstallLink } from './setupTexts'
import styles from './AiAgentsSettings.module.css'

/** Settings that allow AI apps on this computer to use Orvella, with buttons that set up each app. */
export function AiAgentsSettings({ initialStatus }: { initialStatus: AssistantStatus | null }) {
  const { status, setStatus } = useAssistantStatus(initialStatus)
  const [isToggling, setToggling] = useState(false)
  const title = useRef<HTMLHeadingElement>(null)
  const { state: place } = useLocation()
  const hasStatus = status !== null

  useEffect(() => {
    if (hasStatus && place?.section === 'ai-assistants') {
      void title.current?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    }
  }, [hasStatus, place])

  const { enabled = false, lastActivity, launch } = status ?? {}

  const toggleAccess = async () => {
    setToggling(true)
    try {
      setStatus(await hostBridge.assistant.setEnabled(!enabled))
    } catch {
      toast.error("Couldn't change AI agent access. Try again.")
    }
    setToggling(false)
  }

  return (
    <Card>
      <h2 ref={title} className={styles.title}>
        AI Agents
        <Tag>
          <span {...tooltipAttributes('This feature is new and may change')}>Experimental</span>
        </Tag>
      </h2>
      <Row
        title="Allow AI Agents"
        description={
          <>
            Let Claude, Cursor and other AI agents on this computer use Orvella for you while it&apos;s open:
            find art from museums and photographers, build and organize your collections, connect to your TV,
            change what&apos;s showing, and run the slideshow and your automations.
            {enabled && lastActivity && (
              <span className={styles.activity}>
                {aiAppNameAtSentenceStart(lastActivity.client)} {toolActivityPhrase(lastActivity.tool)}{' '}
                {formatActivityTime(lastActivity.at)}.
              </span>
            )}
          </>
        }
      >
        <Switch
          label="Allow AI agents"
          checked={enabled}
          disabled={isToggling || !hasStatus}
          onChange={toggleAccess}
        />
      </Row>
      {status && enabled && launch && (
        <>
          <ClaudeDesktop state={status.claudeDesktop} />
          <OtherApps launch={launch} />
        </>
      )}
    </Card>
  )
}

function useAssistantStatus(initialStatus: AssistantStatus | null) {
  const [status, setStatus] = useState(initialStatus)
  useEffect(() => {
    let isCurrent = true
    const readStatus = () =>
      void hostBridge.assistant.getStatus().then(
        (news) => isCurrent && setStatus(news),
        () => {},
      )
    const stop = hostBridge.assistant.onActivity((event) => {
      if (event.phase === 'connections') readStatus()
      else if (event.phase === 'status') {
        setStatus((known) => known && { ...known, enabled: event.enabled })
      } else if (event.phase === 'done') {
        const lastActivity = { tool: event.tool, client: event.client, at: new Date().toISOString() }
        setStatus((known) => known && { ...known, lastActivity })
      }
    })
    window.addEventListener('focus', readStatus)
    return () => {
      isCurrent = false
      stop()
      window.removeEventListener('focus', readStatus)
    }
  }, [])
  return { status, setStatus }
}

const extensionTexts: Record<ClaudeDesktopState, [line: string, button: string]> = {
  installed: ['Installed. Claude can use Orvella in any chat.', 'Reinstall'],
  disabled: [
    'Installed but turned off. Turn on Orvella in Claude Desktop → Settings → Extensions.',
    'Reinstall',
  ],
  outdated: [
    'A newer Orvella extension is ready. Update it to keep using Orvella in Claude.',
    'Update Claude Desktop Extension',
  ],
  not_installed: ['Opens Claude and asks you to install the Orvella extension.', 'Install in Claude Desktop'],
  unknown: ['Opens Claude and asks you to install the Orvella extension.', 'Install in Claude Desktop'],
}

function ClaudeDesktop({ state }: { state: ClaudeDesktopState }) {
  const [isInstalling, setInstalling] = useState(false)
  const [line, button] = extensionTexts[state] ?? extensionTexts.unknown
  const install = async () => {
    setInstalling(true)
    try {
      const answer = await hostBridge.assistant.installClaudeDesktop()
      if (answer.ok) toast.success('Finish installing in Claude Desktop')
      else toast.error(answer.error || "Couldn't open Claude Desktop.")
    } catch {
      toast.error("Couldn't open Claude Desktop.")
    }
    setInstalling(false)
  }
  return (
    <Row icon={<AiAppIcon app="Claude" />} title="Claude Desktop" description={line}>
      <Button
        small
        variant={button === 'Reinstall' ? 'plain' : 'primary'}
        busy={isInstalling}
        onClick={install}
      >
        {isInstalling ? 'Opening…' : button}
      </Button>
    </Row>
  )
}

function OtherApps({ launch }: { launch: AssistantStatus['launch'] }) {
  const openInstallLink = (link: string) =>
    hostBridge.shell.openExternal(link).catch(() => toast.error("That app doesn't seem to be installed."))
  return (
    <Row title="Other AI Agents" description="Or any app that supports MCP." className={styles.others}>
      <Button
        small
        icon={<AiAppIcon app="Claude Code" />}
        onClick={() => copySetupText(claudeCodeCommand(launch), 'Command copied. Run it once in Terminal.')}
      >
        Claude Code
      </Button>
      <Button
        small
        icon={<AiAppIcon app="Cursor" />}
        onClick={() => openInstallLink(cursorInstallLink(launch))}
      >
        Cursor
      </Button>
      <Button
        small
        icon={<AiAppIcon app="VS Code" />}
        onClick={() => openInstallLink(vsCodeInstallLink(launch))}
      >
        VS Code
      </Button>
      <Button
        small
        icon={<Braces />}
        onClick={() =>
          copySetupText(setupJson(launch), "Setup copied. Paste it into your app's MCP settings.")
        }
      >
        Other
      </Button>
    </Row>
  )
}
