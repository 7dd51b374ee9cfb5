# Writes the model OUTPUT from the message in the text SOURCE and the file IMAGE, by PROTOC and
# SCHEMA.
file(READ ${SOURCE} text)
file(READ ${IMAGE} digits HEX)
string(REGEX REPLACE ".." "\\\\x\\0" escaped ${digits})
get_filename_component(name ${SOURCE} NAME)
file(WRITE ${name} "${text}Image: \"${escaped}\"\n")
get_filename_component(schemas ${SCHEMA} DIRECTORY)
execute_process(COMMAND ${PROTOC} -I${schemas} --encode=QzMapModelData.Data ${SCHEMA}
                INPUT_FILE ${name} OUTPUT_FILE ${OUTPUT} COMMAND_ERROR_IS_FATAL ANY)
