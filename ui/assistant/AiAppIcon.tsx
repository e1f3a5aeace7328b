import type { ComponentProps } from 'react'
import { Sparkles } from 'lucide-react'
import { ClaudeMark, CursorMark, OpenAiMark, VsCodeMark, WindsurfMark, ZedMark } from '../parts/brandMarks'
import type { AiApp, AiAppLabel } from './aiAppNames'

interface AiAppIconProps extends Omit<ComponentProps<'svg'>, 'ref'> {
  app: AiApp | AiAppLabel
}

export function AiAppIcon({ app, ...rest }: AiAppIconProps) {
  const shared = { 'aria-hidden': true, ...rest }
  switch (app) {
    case 'Claude':
    case 'Claude Code':
      return <ClaudeMark color="#d97757" {...shared} />
    case 'Cursor':
      return <CursorMark {...shared} />
    case 'VS Code':
      return <VsCodeMark {...shared} />
    case 'Windsurf':
      return <WindsurfMark {...shared} />
    case 'Zed':
      return <ZedMark {...shared} />
    case 'ChatGPT':
    case 'Codex':
      return <OpenAiMark {...shared} />
    default:
      return <Sparkles {...shared} />
  }
}
