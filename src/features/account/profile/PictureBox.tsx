import { event } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import type { Account } from "@client/core/state/account";
import { useApp } from "@client/core/views/view";
import { uploadUrl } from "@client/ui/asset-url";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { usePending } from "@client/ui/use-pending";
import { useRef } from "react";
import { accountChange } from "./account-changes";

export function PictureBox({ account }: { readonly account: Account }) {
  const { dispatch, text } = useApp();
  const chooser = useRef<HTMLInputElement>(null);
  const isSending = usePending(":accounts/set-avatar");
  const imageId = account["image-id"];
  const change = accountChange(text, action(":accounts/set-avatar"));
  const picture = imageId ? (
    <img src={uploadUrl(`/profiles/${account.id}/${imageId}`)} alt="" draggable={false} />
  ) : (
    <Icon icon=":ui/user" size={28} color=":strong-muted" />
  );
  return (
    <div className="picture-box">
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/png,image/x-png,image/gif,image/jpeg"
        onChange={({ target }) => {
          const file = target.files?.[0];
          if (file) dispatch(event(":image/send", { ...change, file }));
          // Otherwise the same file couldn't be chosen again.
          target.value = "";
        }}
      />
      <button
        type="button"
        className="picture-choice"
        aria-label={text("account/choose-picture", "Choose a profile picture")}
        onClick={() => chooser.current?.click()}
      >
        {isSending ? <LoadingDots small /> : picture}
      </button>
      {imageId && !isSending && (
        <IconButton
          icon=":ui/trash"
          size={14}
          small
          circle
          className="picture-removal"
          aria-label={text("account/remove-picture", "Remove profile picture")}
          onClick={event(":mutate", change)}
        />
      )}
    </div>
  );
}
