import { createRoot } from 'react-dom/client'
import './installFakeHost'
import '../parts/base.css'
import { Samples } from './Samples'

createRoot(document.getElementById('root')!).render(<Samples />)
