import { lazy, Suspense, type ComponentType } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { CodeNotLoadedError, ErrorBoundary } from './ErrorBoundary'

/**
 * Returns a screen's component, which is called `name` in its module. The module is loaded only when the user opens the
 * screen.
 */
export function lazyScreen<Name extends string>(
  load: () => Promise<Record<Name, ComponentType>>,
  name: Name,
) {
  return lazy(async () => {
    const code = await load().catch((cause: unknown) => {
      throw new CodeNotLoadedError(`The code of ${name} is missing`, { cause })
    })
    return { default: code[name] }
  })
}

const HomePrimaryTv = lazyScreen(() => import('../tv/HomePrimaryTv'), 'HomePrimaryTv')
const SearchResultsScreen = lazyScreen(
  () => import('../browse/search/SearchResultsScreen'),
  'SearchResultsScreen',
)
const PopularScreen = lazyScreen(() => import('../browse/popular/PopularScreen'), 'PopularScreen')
const ArtistsScreen = lazyScreen(() => import('../browse/artists/ArtistsScreen'), 'ArtistsScreen')
const ArtistDetailScreen = lazyScreen(
  () => import('../browse/artists/ArtistDetailScreen'),
  'ArtistDetailScreen',
)
const CreateWithAiScreen = lazyScreen(() => import('../aiArt/CreateWithAiScreen'), 'CreateWithAiScreen')
const AiArtScreen = lazyScreen(() => import('../aiArt/AiArtScreen'), 'AiArtScreen')
const CollectionsScreen = lazyScreen(() => import('../browse/curated/CollectionsScreen'), 'CollectionsScreen')
const CommunityScreen = lazyScreen(() => import('../browse/community/CommunityScreen'), 'CommunityScreen')
const AutomationsScreen = lazyScreen(() => import('../automations/AutomationsScreen'), 'AutomationsScreen')
const SettingsScreen = lazyScreen(() => import('../settings/SettingsScreen'), 'SettingsScreen')
const CollageEditor = lazyScreen(() => import('../send/collage/CollageEditor'), 'CollageEditor')
const WallScreen = lazyScreen(() => import('../walls/WallScreen'), 'WallScreen')
const WallSavedScreen = lazyScreen(() => import('../walls/saved/WallSavedScreen'), 'WallSavedScreen')
const ScenesScreen = lazyScreen(() => import('../scenes/ScenesScreen'), 'ScenesScreen')
const SceneComposer = lazyScreen(() => import('../scenes/composer/SceneComposer'), 'SceneComposer')
const SceneDetail = lazyScreen(() => import('../scenes/SceneDetail'), 'SceneDetail')
const TvScreenRoute = lazyScreen(() => import('../tv/art/TvScreen'), 'TvScreenRoute')
const TvDetailScreen = lazyScreen(() => import('../tv/detail/TvDetailScreen'), 'TvDetailScreen')
const ArtSettingsScreen = lazyScreen(() => import('../tv/settings/ArtSettingsScreen'), 'ArtSettingsScreen')
const AuthScreen = lazyScreen(() => import('../account/signIn/AuthScreen'), 'AuthScreen')
const AccountScreen = lazyScreen(() => import('../account/AccountScreen'), 'AccountScreen')
const ChangeEmailScreen = lazyScreen(() => import('../account/ChangeEmailScreen'), 'ChangeEmailScreen')
const ChangePasswordScreen = lazyScreen(
  () => import('../account/ChangePasswordScreen'),
  'ChangePasswordScreen',
)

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
  ['/tv/:tvKey', TvScreenRoute],
  ['/tv/:tvKey/art', TvScreenRoute],
  ['/tv/:tvKey/details', TvDetailScreen],
  ['/tv/:tvKey/art-settings', ArtSettingsScreen],
  ['/auth', AuthScreen],
  ['/account', AccountScreen],
  ['/account/change-email', ChangeEmailScreen],
  ['/account/change-password', ChangePasswordScreen],
]

export function AppRoutes() {
  const { key } = useLocation()
  return (
    <ErrorBoundary visit={key}>
      <Suspense>
        <Routes>
          {routes.map(([path, Screen]) => (
            <Route key={path} path={path} element={<Screen />} />
          ))}
          <Route path="*" element={<Navigate to="/" replace />} />
        </Routes>
      </Suspense>
    </ErrorBoundary>
  )
}
