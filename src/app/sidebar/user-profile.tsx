import { createContext, use } from "react";

export interface UserProfile {
  user: { displayName: string };
  signOut(): void;
}

const UserProfileContext = createContext<UserProfile | undefined>(undefined);

/** Tells the sidebar who is signed in; without a value nobody is, and the program is used without an account. */
export const UserProfileProvider = UserProfileContext.Provider;

export function useUserProfile(): UserProfile | undefined {
  return use(UserProfileContext);
}
