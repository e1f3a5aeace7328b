import type { AppSettingsService } from '../storage/appSettingsService'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import type { FileSystemService } from '../storage/fileSystemService'
import { LibraryFolder } from './libraryFolder'
import { isCollageRow, renderCollageFromRecipe, renderRemoteArtifact } from './recipeRenders'
import type { CollageRender, RemoteRender } from './recipeRenders'

export interface LibraryServices {
  storage: AtomicStorageService
  settings: AppSettingsService
  files: FileSystemService
  /** The application's data folder. */
  userData: string
  /** The account server's base address. */
  accountServer: string
}

/** The one owner of the collections that are kept on this computer as ready files. */
export class LocalCollectionService {
  private readonly folder: LibraryFolder

  constructor(private readonly services: LibraryServices) {
    this.folder = new LibraryFolder(services.files, services.userData)
  }

  // Pictures from their recipes

  isCollageRow = isCollageRow
  renderRemoteArtifact = (render: RemoteRender) => renderRemoteArtifact(render, this.folder)
  renderCollageFromRecipe = (render: CollageRender) =>
    renderCollageFromRecipe(render, {
      accountServer: this.services.accountServer,
      deleteFileQuietly: this.folder.deleteFileQuietly,
    })

  deleteFileQuietly = (path: string | null | undefined) => this.folder.deleteFileQuietly(path)
}
