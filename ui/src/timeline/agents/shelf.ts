// The user's favourite and recently used modules. Agents change favourites when the user asks for it.
import { favourites } from '../library/favourites.svelte'

export function shelf({ id, on = true }: { id?: string; on?: boolean }) {
  if (id) favourites.like(id, on)
  return { fav: favourites.liked, recent: favourites.recent }
}
