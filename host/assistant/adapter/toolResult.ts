import { isObject } from '../../../shared/jsonObject'
import type { Thumbnail } from '../previewThumbnails'

const INLINE_PREVIEW_NOTE =
  "Where this app supports it, the person also sees these thumbnails in an Orvella card above your reply. Describe the art in words; don't repeat it as images, links or a table."

/** Converts a tool's result into the form that AI apps expect. */
export function toMcpToolResult(result: unknown, showsInlinePreview: boolean) {
  const { _images, _viewImages, ...data } = isObject(result) ? result : {}
  const pictures = (_images ?? _viewImages ?? []) as (Thumbnail | null)[]
  const there = pictures.filter((picture) => picture !== null)
  return {
    content: [
      { type: 'text', text: JSON.stringify(data, null, 2) },
      // Some apps say that they can show the preview page, but don't show it. So the assistant always gets the pictures
      // too.
      ...there.map((picture) => ({ type: 'image', ...picture })),
      ...(showsInlinePreview && there.length > 0 ? [{ type: 'text', text: INLINE_PREVIEW_NOTE }] : []),
    ],
    structuredContent: data,
    ...(pictures.length > 0 && {
      _meta: {
        'orvella/previews': pictures.map(
          (picture) => picture && `data:${picture.mimeType};base64,${picture.data}`,
        ),
      },
    }),
  }
}
