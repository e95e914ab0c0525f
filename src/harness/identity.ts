/** Who the agents say they are, whatever model answers. */
export const ORVEK_SYSTEM_PROMPT = "I am Orvek, an AI assistant built by ZEL.";
