import { lazy, Suspense, type ComponentType } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { MissingCode, ScreenGuard } from './ScreenGuard'

/** A component whose code is loaded when the screen is first opened. */
export function screen<Name extends string>(load: () => Promise<Record<Name, ComponentType>>, name: Name) {
  return lazy(async () => {
    const code = await load().catch((cause: unknown) => {
      throw new MissingCode(`The code of ${name} is missing`, { cause })
    })
    return { default: code[name] }
  })
}

const HomePrimaryTv = screen(() => import('../tv/HomePrimaryTv'), 'HomePrimaryTv')
const SearchResultsScreen = screen(
  () => import('../browse/search/SearchResultsScreen'),
  'SearchResultsScreen',
)
const PopularScreen = screen(() => import('../browse/popular/PopularScreen'), 'PopularScreen')
const ArtistsScreen = screen(() => import('../browse/artists/ArtistsScreen'), 'ArtistsScreen')
const ArtistDetailScreen = screen(() => import('../browse/artists/ArtistDetailScreen'), 'ArtistDetailScreen')
const CreateWithAiScreen = screen(() => import('../aiArt/CreateWithAiScreen'), 'CreateWithAiScreen')
const AiArtScreen = screen(() => import('../aiArt/AiArtScreen'), 'AiArtScreen')
const CollectionsScreen = screen(
  () => import('../browse/collectionScreens/CollectionsScreen'),
  'CollectionsScreen',
)
const CommunityScreen = screen(() => import('../browse/community/CommunityScreen'), 'CommunityScreen')
const AutomationsScreen = screen(() => import('../automations/AutomationsScreen'), 'AutomationsScreen')
const SettingsScreen = screen(() => import('../settings/SettingsScreen'), 'SettingsScreen')
const CollageEditor = screen(() => import('../send/collage/CollageEditor'), 'CollageEditor')
const WallScreen = screen(() => import('../walls/WallScreen'), 'WallScreen')
const WallSavedScreen = screen(() => import('../walls/saved/WallSavedScreen'), 'WallSavedScreen')
const ScenesScreen = screen(() => import('../scenes/ScenesScreen'), 'ScenesScreen')
const SceneComposer = screen(() => import('../scenes/composer/SceneComposer'), 'SceneComposer')
const SceneDetail = screen(() => import('../scenes/SceneDetail'), 'SceneDetail')
const TvArtScreenRoute = screen(() => import('../tv/art/TvArtScreen'), 'TvArtScreenRoute')
const TvDetailScreen = screen(() => import('../tv/detail/TvDetailScreen'), 'TvDetailScreen')
const ArtSettings = screen(() => import('../tv/settings/ArtSettings'), 'ArtSettings')
const AuthScreen = screen(() => import('../account/AuthScreen'), 'AuthScreen')
const AccountScreen = screen(() => import('../account/AccountScreen'), 'AccountScreen')
const ChangeEmailScreen = screen(() => import('../account/ChangeEmailScreen'), 'ChangeEmailScreen')
const ChangePasswordScreen = screen(() => import('../account/ChangePasswordScreen'), 'ChangePasswordScreen')

const routes: Array<[path: string, Screen: ComponentType]> = [
  ['/', HomePrimaryTv],
  ['/search', SearchResultsScreen],
  ['/popular', PopularScreen],
  ['/artists', ArtistsScreen],
  ['/artists/:slug', ArtistDetailScreen],
  ['/create', CreateWithAiScreen],
  ['/ai-art', AiArtScreen],
  ['/collections', CollectionsScreen],
  ['/community', CommunityScreen],
  ['/community/:collectionId', CommunityScreen],
  ['/schedules', AutomationsScreen],
  ['/settings', SettingsScreen],
  ['/collage', CollageEditor],
  ['/walls/:wallId', WallScreen],
  ['/walls/:wallId/edit', WallScreen],
  ['/walls/:wallId/saved', WallSavedScreen],
  ['/scenes', ScenesScreen],
  ['/scenes/new', SceneComposer],
  ['/scenes/:sceneId', SceneDetail],
  ['/scenes/:sceneId/edit', SceneComposer],
  ['/tv/:tvKey', TvArtScreenRoute],
  ['/tv/:tvKey/art', TvArtScreenRoute],
  ['/tv/:tvKey/details', TvDetailScreen],
  ['/tv/:tvKey/art-settings', ArtSettings],
  ['/auth', AuthScreen],
  ['/account', AccountScreen],
  ['/account/change-email', ChangeEmailScreen],
  ['/account/change-password', ChangePasswordScreen],
]

export function AppRoutes() {
  const { key } = useLocation()
  return (
    <ScreenGuard place={key}>
      <Suspense>
        <Routes>
          {routes.map(([path, Screen]) => (
            <Route key={path} path={path} element={<Screen />} />
          ))}
          <Route path="*" element={<Navigate to="/" replace />} />
        </Routes>
      </Suspense>
    </ScreenGuard>
  )
}
