/** For each tool that AI apps can call: the text while the tool is running, and the text afterwards. */
const toolActivityPhrases: Record<string, [running: string, done: string]> = {
  get_tv_status: ['checking your TV', 'checked your TV'],
  list_tvs: ['looking at your TVs', 'looked at your TVs'],
  connect_tv: ['connecting to your TV', 'connected to your TV'],
  disconnect_tv: ['disconnecting from your TV', 'disconnected from your TV'],
  search_art: ['searching for art', 'searched for art'],
  list_curated_collections: ['browsing collections', 'browsed collections'],
  get_collection_art: ['browsing a collection', 'browsed a collection'],
  send_art_to_tv: ['sending art to your TV', 'sent art to your TV'],
  list_tv_art: ['looking at your TV art', 'looked at your TV art'],
  show_tv_art: ['changing the art on your TV', 'changed the art on your TV'],
  set_slideshow: ['changing the slideshow', 'changed the slideshow'],
  list_my_collections: ['looking at your collections', 'looked at your collections'],
  get_my_collection_art: ['looking at one of your collections', 'looked at one of your collections'],
  add_art_to_collection: ['adding art to a collection', 'added art to a collection'],
  remove_art_from_collection: ['removing art from a collection', 'removed art from a collection'],
  create_collection: ['creating a collection', 'created a collection'],
  update_collection: ['editing a collection', 'edited a collection'],
  delete_collection: ['deleting a collection', 'deleted a collection'],
  sync_collection_to_tv: ['sending a collection to your TV', 'started sending a collection to your TV'],
  list_automations: ['looking at your automations', 'looked at your automations'],
  run_automation: ['running an automation', 'ran an automation'],
  set_automation_enabled: ['turning an automation on or off', 'turned an automation on or off'],
}

/** Says what an AI app is doing or has done with a tool, for example "created a collection". */
export function toolActivityPhrase(tool: string, done = true): string {
  const phrases = Object.hasOwn(toolActivityPhrases, tool) ? toolActivityPhrases[tool] : undefined
  return (phrases ?? ['using Orvella', 'used Orvella'])[done ? 1 : 0]!
}

export function formatActivityTime(time: string, now = Date.now()): string {
  const seconds = Math.round((now - Date.parse(time)) / 1000)
  if (seconds < 60) return 'just now'
  if (seconds < 3600) return `${Math.round(seconds / 60)} min ago`
  if (seconds < 86_400) return `${Math.round(seconds / 3600)} hr ago`
  return new Date(time).toLocaleDateString()
}
