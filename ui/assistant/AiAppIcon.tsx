import type { ComponentProps } from 'react'
import { Sparkles } from 'lucide-react'
import { RiOpenaiFill } from 'react-icons/ri'
import { SiClaude, SiCursor, SiWindsurf, SiZedindustries } from 'react-icons/si'
import { VscVscode } from 'react-icons/vsc'
import type { AiApp, AiAppLabel } from './aiApps'

interface AiAppIconProps extends Omit<ComponentProps<'svg'>, 'ref'> {
  app: AiApp | AiAppLabel
}

export function AiAppIcon({ app, ...rest }: AiAppIconProps) {
  const shared = { 'aria-hidden': true, ...rest }
  switch (app) {
    case 'Claude':
    case 'Claude Code':
      return <SiClaude color="#d97757" {...shared} />
    case 'Cursor':
      return <SiCursor {...shared} />
    case 'VS Code':
      return <VscVscode {...shared} />
    case 'Windsurf':
      return <SiWindsurf {...shared} />
    case 'Zed':
      return <SiZedindustries {...shared} />
    case 'ChatGPT':
    case 'Codex':
      return <RiOpenaiFill {...shared} />
    default:
      return <Sparkles {...shared} />
  }
}
