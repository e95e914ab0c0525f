import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { toast } from "#ui/toast.tsx";

/** Answers whether a change has been made; otherwise the user has been told why not. */
export async function orSayWhy(change: () => Promise<unknown>): Promise<boolean> {
  try {
    await change();
    return true;
  } catch (error) {
    toast.error(getErrorMessage(error));
    return false;
  }
}
