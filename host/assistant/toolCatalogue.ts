import { allArtSources, museums } from '../../shared/artwork/artSources'
import { COLLECTION_COLORS } from '../../shared/collectionColors'
import { ART_PREVIEW_URI, artPreviewPage, type ArtPreviewResource } from './preview/artPreview'

export interface AssistantTool {
  name: string
  description: string
  inputSchema: {
    type: 'object'
    properties: Record<string, object>
    required?: string[]
    additionalProperties: false
  }
  annotations?: { destructiveHint: true }
  _meta?: typeof withArtPreview
}

/** Everything that an AI app is told about Orvella. */
export interface AssistantCatalogue {
  instructions: string
  tools: AssistantTool[]
  preview: ArtPreviewResource
}

const INSTRUCTIONS = `Orvella puts art on Samsung Frame TVs. It has to be running on this computer, with a TV connected. Start with get_tv_status. To put art on the TV, find images with search_art, or with list_curated_collections and then get_collection_art. Then call send_art_to_tv with an image_url, one call per image; each takes 10–60 seconds. Some things can only be done by the person, in Orvella's own window: deleting art from a TV, showing scenes or walls, using the paintings under AI Art, mats, collages, brightness, and new automations.`

/**
 * The address of the preview page under two keys, because some AI apps read only the first key, and others only the
 * second.
 */
const withArtPreview = { ui: { resourceUri: ART_PREVIEW_URI }, 'ui/resourceUri': ART_PREVIEW_URI }

const text = (description?: string) => ({ type: 'string', ...(description && { description }) })
const flag = (description?: string) => ({ type: 'boolean', ...(description && { description }) })
const count = (maximum: number, usual: number) => ({
  type: 'integer',
  minimum: 1,
  maximum,
  description: `Default ${usual}`,
})
const skip = {
  type: 'integer',
  minimum: 0,
  description: 'How many artworks to leave out at the start of the list, to get those after them. Default 0',
}
const colorProperty = (description: string) => ({
  type: 'string',
  enum: Object.keys(COLLECTION_COLORS),
  description,
})
const ownCollection = text('From list_my_collections')

const imageSourceProperties = {
  image_url: text(
    'An image_url from search_art or get_collection_art, or any public web link (http or https) to an image',
  ),
  image_path: text(
    'The full path of an image file on this computer (JPEG, PNG, WebP, HEIC, AVIF or TIFF), for example one that you have just generated and saved. If you only see an image in the chat, ask the person for its path, because TVs need the original in full size',
  ),
  image_data: text(
    'The image itself as base64 (or a data: URL), up to 30 MB. If you can save a file, prefer image_path',
  ),
}

const adviceWhileArtModeIsOff =
  'While Art Mode is off (see get_tv_status), people may be watching TV, and showing art interrupts them: ask first.'

type Extras = Pick<AssistantTool, 'annotations' | '_meta'>

const tool = (
  name: string,
  description: string,
  properties: Record<string, object> = {},
  required: string[] = [],
  extras: Extras = {},
): AssistantTool => ({
  name,
  description,
  inputSchema: {
    type: 'object',
    properties,
    ...(required.length > 0 && { required }),
    additionalProperties: false,
  },
  ...extras,
})

const shown: Extras = { _meta: withArtPreview }
const destructive: Extras = { annotations: { destructiveHint: true }, _meta: withArtPreview }

export const TOOLS: AssistantTool[] = [
  tool(
    'get_tv_status',
    'Shows which Frame TV Orvella is connected to, its orientation, whether Art Mode is on, the artwork on its screen and its slideshow. Call this first: the other TV tools need a connected TV. If none is connected, use connect_tv.',
  ),
  tool(
    'list_tvs',
    "Lists the Frame TVs saved in Orvella: which one is primary (the default), which one is connected now, the artwork that each shows in Art Mode (null for a TV that is off or can't be reached), and whether Art Mode is on (null if the TV doesn't tell). While it's off, people may be watching TV. Switches no TV on.",
  ),
  tool(
    'connect_tv',
    "Connects Orvella to one of the person's saved TVs, so that the TV tools work. Without tv_name it takes the primary TV, or the only one. Other conversations may connect another TV, so check the tv_name in the results of the TV tools. The TV has to be on the same network as this computer. If it's asleep, this switches it on: to see what each TV shows, use list_tvs instead. The first time, the TV may ask whether to allow Orvella: tell the person to accept it on the TV with the remote, then check with get_tv_status.",
    { tv_name: text('A name from list_tvs. Default: the primary TV') },
  ),
  tool('disconnect_tv', 'Disconnects from the connected TV. The TV keeps showing its current art.'),
  tool(
    'search_art',
    'Searches public-domain museum art and photography. Each artwork found has an image_url to pass to send_art_to_tv. Museums suit paintings and prints, unsplash suits photographs of places and nature.',
    {
      query: text('What to look for, such as "Monet water lilies" or "misty lake"'),
      source: {
        type: 'string',
        enum: allArtSources,
        description: `Default cleveland. ${museums.join(', ')} hold museum paintings, prints and Japanese woodblocks; wikimedia famous paintings only; unsplash photography of places, nature and skies`,
      },
      limit: count(20, 8),
    },
    ['query'],
    shown,
  ),
  tool(
    'list_curated_collections',
    "Lists Orvella's curated collections: art movements, places, nature, moods and seasons. get_collection_art shows the artworks of one.",
    {
      section: {
        type: 'string',
        enum: ['movement', 'place', 'nature', 'mood', 'season'],
        description: 'Only this section',
      },
    },
  ),
  tool(
    'get_collection_art',
    'Lists the artworks of a curated collection, each with an image_url for send_art_to_tv.',
    {
      collection_id: text('From list_curated_collections, such as "direction-monet-and-renoir"'),
      limit: count(50, 12),
    },
    ['collection_id'],
    shown,
  ),
  tool(
    'send_art_to_tv',
    `Puts an image on the connected TV: crops it to fill the 4K Frame screen, uploads it and, unless told otherwise, shows it. Takes art that you have found, any link to an image, a file on this computer or the image data itself, so art that you generate works too. Pass exactly one of image_url, image_path or image_data. get_tv_status says in which orientation the TV hangs: most of an upright image is cut off on a landscape TV, and most of a wide one on a portrait TV, so choose images that fit. ${adviceWhileArtModeIsOff} Takes 10–60 seconds per image, and skips an image that is on the TV already. To undo it, pass the content_id of replaced_art to show_tv_art. If you have sent several images, take the replaced_art that you haven't sent yourself.`,
    {
      ...imageSourceProperties,
      title: text('Artwork title, kept with the upload'),
      artist: text(),
      show: flag('Display it right away. Default true'),
    },
  ),
  tool(
    'list_tv_art',
    'Lists the artworks stored on the connected TV (My Photos), newest first, each with the content_id for show_tv_art.',
    { limit: count(100, 20), skip },
  ),
  tool(
    'show_tv_art',
    `Displays an artwork that is already on the TV. ${adviceWhileArtModeIsOff}`,
    { content_id: text('From list_tv_art, such as "MY_F0648"') },
    ['content_id'],
  ),
  tool(
    'set_slideshow',
    "Rotates all photos on the TV automatically, or turns the rotation off. It can't rotate only one collection, and can't change the art at a certain time of day. An automation can do both; the person creates it in Orvella, under Automations.",
    {
      minutes: {
        type: 'integer',
        minimum: 0,
        description:
          'Minutes per artwork; 0 turns the slideshow off. The TV accepts 3, 15, 60 (1 hour), 720 (12 hours), 1440 (1 day) and 10080 (7 days); other values snap to the nearest',
      },
      shuffle: flag('Random order. Default true'),
    },
    ['minutes'],
  ),
  tool(
    'list_my_collections',
    "Lists the person's own collections (My Collections), with their colors and how many artworks each holds. While the person is signed out, only collections stored on this computer are listed.",
  ),
  tool(
    'get_my_collection_art',
    "Lists the artworks of one of the person's own collections, with thumbnails, each with the artwork_id for remove_art_from_collection. Changes nothing: use it to show or check what a collection holds. An answer has room for about 24 thumbnails, so look through a larger collection in several calls, with skip.",
    { collection_id: ownCollection, limit: count(100, 24), skip },
    ['collection_id'],
    shown,
  ),
  tool(
    'add_art_to_collection',
    "Adds an image to one of the person's collections: art found with search_art or get_collection_art, or any other image (a link, a file on this computer, or image data, such as one that you have generated). Pass exactly one of the image parameters. Images that aren't from search are kept on this computer with the collection, like the person's own photos. If no collection fits, make one with create_collection first.",
    {
      collection_id: text('From list_my_collections or create_collection'),
      ...imageSourceProperties,
      title: text(`A title for an image that isn't from search. Without it, the image is called "Untitled"`),
    },
    ['collection_id'],
  ),
  tool(
    'remove_art_from_collection',
    "Removes artworks from one of the person's collections; they stay on the TV if they were sent there. An image that isn't from search is deleted from this computer's library, so it is lost unless the person has another copy. Two steps: call it without confirm to get thumbnails of the artworks, about 25 at a time (nothing is removed yet), and show them to the person. Once they agree, call it again with the same artwork_ids and confirm: true. Gather everything to remove into one call instead of asking per image. Only for removing: to look at a collection, use get_my_collection_art.",
    {
      collection_id: ownCollection,
      artwork_ids: {
        type: 'array',
        items: { type: 'string' },
        minItems: 1,
        maxItems: 50,
        description: 'artwork_id values from get_my_collection_art',
      },
      confirm: flag('Only after the person saw the preview and agreed'),
    },
    ['collection_id', 'artwork_ids'],
    destructive,
  ),
  tool(
    'create_collection',
    'Makes a new, empty collection in My Collections and returns its collection_id; fill it with add_art_to_collection. Look at list_my_collections first, so that you make no duplicate.',
    {
      name: text('Such as "Winter Evenings"'),
      emoji: text('One emoji, shown with the name. Default \u{1F5BC}\u{FE0F}'),
      description: text(),
      color: colorProperty("The collection's color in Orvella. Default red"),
    },
    ['name'],
  ),
  tool(
    'update_collection',
    "Renames one of the person's collections, or changes its emoji, description or color. Leave out what shouldn't change.",
    {
      collection_id: ownCollection,
      name: text(),
      emoji: text(),
      description: text(),
      color: colorProperty("The collection's color in Orvella"),
    },
    ['collection_id'],
  ),
  tool(
    'delete_collection',
    "Permanently deletes one of the person's collections with its list of artworks; art already on the TV stays there. Images that aren't from search are deleted from this computer's library, so they are lost unless the person has another copy. Two steps: call it without confirm_name to see what would be deleted (nothing is deleted yet) and show that to the person. Only after they agree, call it again with confirm_name.",
    {
      collection_id: ownCollection,
      confirm_name: text(
        "The collection's exact name, from the first call. Only after the person agreed to delete it.",
      ),
    },
    ['collection_id'],
    destructive,
  ),
  tool(
    'sync_collection_to_tv',
    "Sends every artwork of one of the person's collections to the connected TV and skips those already there. The TV keeps showing its current art. Starts in the background and returns right away; a large collection takes several minutes, and Orvella shows how far it is. Only one collection can be sent at a time, to one TV.",
    { collection_id: ownCollection },
    ['collection_id'],
  ),
  tool(
    'list_automations',
    'Lists the person\'s automations: actions for the TV on a schedule or by hand, such as "Every day at 9:00 AM: show random art from Winter". Says on which TVs each works, whether it is on and when it last ran.',
  ),
  tool(
    'run_automation',
    "Runs one of the person's automations now. If the automation deletes the art on the TV, the first call runs nothing and says what would be deleted. Only after the person agrees, call it again with confirm: true.",
    {
      automation_id: text('From list_automations'),
      confirm: flag('Only after the person agreed to the deletion'),
    },
    ['automation_id'],
  ),
  tool(
    'set_automation_enabled',
    "Turns one of the person's scheduled automations on or off. It can't make or change automations.",
    { automation_id: text('From list_automations'), enabled: flag() },
    ['automation_id', 'enabled'],
  ),
]

/** What this copy of Orvella offers to AI apps. The adapter prefers the catalogue of the running application. */
export const catalogueOfThisVersion = (): AssistantCatalogue => ({
  instructions: INSTRUCTIONS,
  tools: TOOLS,
  preview: artPreviewPage(),
})
