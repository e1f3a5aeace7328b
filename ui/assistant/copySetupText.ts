import toast from 'react-hot-toast'

export async function copySetupText(text: string, successMessage: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
    toast.success(successMessage)
  } catch {
    toast.error("Couldn't copy. Select the text and copy it instead.")
  }
}
