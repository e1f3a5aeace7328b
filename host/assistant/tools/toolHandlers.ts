import type { ToolHandlers } from '../controlServer'
import { automationTools } from './automationTools'
import { collectionTools } from './collectionTools'
import type { ToolContext } from './toolContext'
import { searchTools } from './searchTools'
import { sendTools } from './sendTools'
import { tvTools } from './tvTools'

export const createToolHandlers = (context: ToolContext): ToolHandlers => ({
  ...tvTools(context),
  ...searchTools(context),
  ...sendTools(context),
  ...collectionTools(context),
  ...automationTools(context),
})
