// First, so that every module after it finds its host.
import './bridge'
import { createRoot } from 'react-dom/client'
import './parts/base.css'
import { AppRoot } from './shell/AppRoot'
import { answerAssistantRequests } from './shell/assistantRequests'

answerAssistantRequests()
createRoot(document.getElementById('root')!).render(<AppRoot />)
