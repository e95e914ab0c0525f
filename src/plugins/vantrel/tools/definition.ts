import type { Tool, ToolAnnotations } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import type { CloudVantrelClient } from "#vantrel-sdk/cloud/client.ts";
import type { LocalPathPolicy } from "#vantrel-sdk/core/local-path-policy.ts";
import type { Wire } from "#vantrel-sdk/core/values.ts";
import type { PrivateV2Operation } from "#vantrel-sdk/operations/private.ts";
import type { PrivateVantrelClient } from "#vantrel-sdk/private/client.ts";
import type { VantrelSignIn } from "../sign-in/sign-in.ts";
import { type Fields, requiredString, requiredText } from "./fields.ts";

export interface ToolDefinition {
  name: string;
  /** As agents read it. */
  listing: Tool;
  /** What a private backend must offer for it. */
  needs: readonly PrivateV2Operation[];
  /** Fails with what is wrong in the arguments before anybody hears of the call. */
  execute(input: unknown, context: ToolContext): Promise<unknown>;
  /** Leads the user to what the call has made. */
  artifact?(result: unknown): ResourceLink | undefined;
}

export interface ToolContext {
  signIn: VantrelSignIn;
  client(): Promise<CloudVantrelClient>;
  privateClient(): Promise<PrivateVantrelClient>;
  /** Confines what is read and written on this machine. */
  pathPolicy(): LocalPathPolicy;
  /** Where a path leads that the agent has given: it works in the conversation's folder, the service elsewhere. */
  localPath(path: string): string;
  /** Aborted when the agent no longer waits. */
  signal: AbortSignal;
  /** How long the agent waits for a call, where that is shorter than a wait may last. */
  patienceMs?: number;
}

export interface ResourceLink {
  type: "resource_link";
  uri: string;
  name: string;
  description: string;
  annotations: { audience: ["user"]; priority: number };
}

export const READ_ONLY = hints({ readOnlyHint: true, idempotentHint: true });
export const CREATE = hints({});
export const UPDATE = hints({});
export const LOCAL_WRITE = hints({ openWorldHint: false });
export const DESTRUCTIVE = hints({ destructiveHint: true, idempotentHint: true });

function hints(departures: ToolAnnotations): ToolAnnotations {
  return {
    readOnlyHint: false,
    destructiveHint: false,
    idempotentHint: false,
    openWorldHint: true,
    ...departures,
  };
}

/** Options whose names aren't those of the fields in camel case. */
const CLOUD_NAMES = {
  poll_interval_ms: "pollIntervalMilliseconds",
  timeout_ms: "timeoutMilliseconds",
} as const;
const PRIVATE_NAMES = {
  poll_interval_ms: "intervalMs",
  timeout_ms: "timeoutMs",
  is_public_path_readonly: "isPublicpathReadonly",
  is_project_users_path_readonly: "isProjectuserspathReadonly",
} as const;

type Camel<Name> = Name extends `${infer First}_${infer Rest}` ? `${First}${Capitalize<Camel<Rest>>}` : Name;
type OptionName<Field, Names> = (Field extends keyof Names ? Names[Field] : Camel<Field>) & string;
type Options<Input extends Fields, Names> = {
  [Field in keyof z.output<z.ZodObject<Input>> as OptionName<Field, Names>]: z.output<
    z.ZodObject<Input>
  >[Field];
};

/**
 * A tool is told once: from its row come the schema that agents read, the check of what they send, and the options of the
 * client's call.
 */
interface Row<Client, Input extends Fields, Names> {
  title: string;
  description: string;
  annotations: ToolAnnotations;
  input: Input;
  /** Fails where fields that don't fit together can't be told by their types. */
  check?(input: Wire): void;
  /** The context holds the input as the agent has named it, too. */
  call(client: Client, options: Options<Input, Names>, context: ToolContext & { input: Wire }): unknown;
  artifact?: ToolDefinition["artifact"];
}

interface PrivateRow<Input extends Fields> extends Row<PrivateVantrelClient, Input, typeof PRIVATE_NAMES> {
  needs: readonly PrivateV2Operation[];
}

/** Both editions have them, also while nobody is signed in. */
export function authTools<Inputs extends Record<string, Fields>>(
  rows: {
    [Name in keyof Inputs]: Row<VantrelSignIn, Inputs[Name], unknown>;
  },
): ToolDefinition[] {
  return define("auth", ["cloud", "private"], rows, {}, async ({ signIn }) => signIn);
}

export function cloudTools<Inputs extends Record<string, Fields>>(
  module: string,
  rows: { [Name in keyof Inputs]: Row<CloudVantrelClient, Inputs[Name], typeof CLOUD_NAMES> },
): ToolDefinition[] {
  return define(module, ["cloud"], rows, CLOUD_NAMES, (context) => context.client());
}

export function privateTools<Inputs extends Record<string, Fields>>(
  module: string,
  rows: { [Name in keyof Inputs]: PrivateRow<Inputs[Name]> },
): ToolDefinition[] {
  return define(module, ["private"], rows, PRIVATE_NAMES, (context) => context.privateClient());
}

type AnyRow<Client> = Row<Client, Fields, unknown> & { needs?: readonly PrivateV2Operation[] };

function define<Client>(
  module: string,
  editions: string[],
  rows: object,
  names: Readonly<Record<string, string>>,
  open: (context: ToolContext) => Promise<Client>,
): ToolDefinition[] {
  return Object.entries(rows as Record<string, AnyRow<Client>>).map(([name, row]) => {
    const { title, description, annotations, input, needs = [], check, artifact } = row;
    const schema = z.object(input);
    return {
      name,
      needs,
      listing: {
        name,
        title,
        description,
        inputSchema: jsonSchemaOf(schema),
        annotations,
        _meta: { "vantrel/module": module, "vantrel/editions": editions },
      },
      async execute(given, context) {
        const values = checked(name, schema, given);
        check?.(values);
        if ("timeout_ms" in input && context.patienceMs)
          values.timeout_ms = Math.min(Number(values.timeout_ms ?? Infinity), context.patienceMs);
        const options = Object.fromEntries(
          Object.entries(values).map(([field, value]) => [names[field] ?? camelCase(field), value]),
        );
        return row.call(await open(context), options as Options<Fields, unknown>, {
          ...context,
          input: values,
        });
      },
      ...(artifact && { artifact }),
    };
  });
}

function checked(tool: string, schema: z.ZodObject, given: unknown): Wire {
  const { success, data, error } = schema.safeParse(given ?? {});
  if (!success) throw new Error(`Invalid arguments for tool ${tool}: ${z.prettifyError(error)}`);
  for (const [field, type] of Object.entries(schema.shape)) {
    if (type === requiredText) requiredString(data, field);
  }
  return data;
}

function jsonSchemaOf(schema: z.ZodObject): Tool["inputSchema"] {
  const { $schema: _, ...told } = z.toJSONSchema(schema, {
    target: "draft-7",
    io: "input",
    override({ jsonSchema }) {
      // Every whole number has these limits, and every agent would read them a thousand times.
      if (jsonSchema.minimum === Number.MIN_SAFE_INTEGER) delete jsonSchema.minimum;
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
    },
  });
  for (const [field, type] of Object.entries(told.properties ?? {})) {
    // Refused when given: nobody needs to know that it exists.
    if (typeof type === "object" && type.not) delete told.properties?.[field];
  }
  return told as Tool["inputSchema"];
}

function camelCase(name: string): string {
  return name.replace(/_(.)/g, (_, letter: string) => letter.toUpperCase());
}
