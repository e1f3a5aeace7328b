import { NavLink } from 'react-router'
import { routes } from './AppRoutes'
import styles from './ScreenLinks.module.css'

/** Stands where the sidebar will be: every route, with a made-up value for each of its parameters. */
export function ScreenLinks() {
  return (
    <nav aria-label="Screens" className={styles.links}>
      {routes.map(([path]) => (
        <NavLink key={path} to={path.replace(/:\w+/g, 'example')} end>
          {path}
        </NavLink>
      ))}
    </nav>
  )
}
