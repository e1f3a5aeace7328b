import toast from 'react-hot-toast'

export async function copySetupText(text: string, success: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(success)
  } catch {
    toast.error("Couldn't copy. Select the text and copy it instead.")
  }
}
